import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Parts"

// Makes a profile or changes one. Its addresses are changed in the model at once, everything else when
// the user saves; whatever was not saved is read back when the panel closes.
TWPanel {
    id: panel

    property int modelIndex: -1  // of the profile, or -1 for a new one
    readonly property bool isNew: modelIndex < 0
    readonly property string profileName: nameField.name || firstAddress
    property string savedName  // which may have blanks around it; empty until the user saves
    readonly property string firstAddress: servers.firstAddress
    readonly property int transportProtocol: isK3 ? protocol.currentIndex : Executor.TCP

    property var record: ({})   // the profile as it was read, with its password: only while the panel is open
    property var key: null      // what the user has chosen as its key since then
    property bool isK3: false
    readonly property bool byCertificate: authentication.currentIndex === Executor.CertAuth

    // A profile that becomes the default one keeps the password and PIN of the key that was chosen for it. One
    // that no longer is loses what it has saved.
    readonly property bool becomesDefault: useAsDefault.checked && !record.isDefault
    readonly property bool losesDefault: !useAsDefault.checked && Boolean(record.isDefault)
    readonly property var savedKey: becomesDefault && byCertificate ? key : null
    readonly property bool losesPasswords: losesDefault && Boolean(password.text || record.hasStoredPassword || record.pin)

    panelTitle: isNew ? qsTr("Create profile") : qsTr("Edit profile")
    panelOpenedWidth: 530

    onOpenedChanged: {
        record = {}
        key = null
        password.forget()
        keyPanel.clearSelectedKey()
        if (opened) load()
        else profilesModel.refresh()  // once it isn't locked any more
        // Whoever reads the list again would undo what has been done to the addresses.
        profilesModel.is_profile_locked = opened
    }

    function load() {
        storagesModel.asyncRefresh()  // a disk may have been plugged in since
        profilesModel.currentProfile = modelIndex
        savedName = ""
        record = profilesModel.get(modelIndex, true)
        isK3 = record.versionAs === Executor.K3PROTO
        nameField.text = isNew ? "" : record.profileName
        useAsDefault.checked = isNew ? profilesModel.rowCount() === 0 : record.isDefault
        authentication.currentIndex = record.authenticationType
        protocol.currentIndex = record.protocol === Executor.UDP ? Executor.UDP : Executor.TCP
        chooseCertificate(isNew ? -1 : userCertsModel.getIndexInList(record.certificateIndex))
        login.text = record.login
        password.stand(record.password)
        servers.load()
        nameField.forceActiveFocus()
        form.contentY = 0
    }

    // Another certificate needs another key.
    function chooseCertificate(row) {
        certificate.currentIndex = row
        key = null
        keyContainer.text = row < 0 ? "" : userCertsModel.getKeyNameForCert(row)
    }

    // Only for a certificate that shares its name with another: the renewed one, that for other gateways, or another
    // authority's.
    function validity(row) {
        var name = userCertsModel.getCertSubjectCN(row), count = 0
        for (var other = 0; row >= 0 && other < certificate.comboBoxItem.count; ++other)
            if (userCertsModel.getCertSubjectCN(other) === name) ++count
        var shown = userCertsModel.get(row)
        return count > 1 ? qsTr("Valid until %1").arg(shown.to) + ", " + shown.authority : ""
    }

    // What the model takes is not what it gives: the names of keys and their storages mean something else.
    function parameters() {
        var given = { protocol: transportProtocol, authenticationType: authentication.currentIndex }
        if (isNew) {
            Object.assign(given, { profileName: profileName, versionAs: Executor.K4PROTO, localPort: 7500 })
        } else {
            given.profileName = record.profileName
            if (profileName !== record.profileName.trim()) given.profileNewName = profileName
            var kept = ["attemptsCount", "waitInterval", "useProxyServer", "proxyAddress", "proxyPort",
                        "authentification", "proxyLogin", "proxyPassword"]
            kept.forEach(function(name) { given[name] = record[name] })
        }
        if (isK3) given.address = firstAddress
        if (isK3 && firstAddress) given.remotePort = servers.model.get(0).port
        if (!byCertificate) {
            given.login = login.text.trim()
            given.password = password.isEdited ? password.text : record.password
            return given
        }
        given.certificateIndex = certificate.currentIndex < 0 ? "" : userCertsModel.get(certificate.currentIndex).index
        return Object.assign(given, key || {})
    }

    function save() {
        var given = parameters(), name = given.profileNewName || given.profileName
        if (!profilesModel.set(modelIndex, given)) return
        savedName = name
        if (becomesDefault) {
            profilesModel.setDefaultProfile(name, savedKey ? savedKey.keyPassword : "", savedKey ? savedKey.pin : "")
        } else if (losesDefault) {
            profilesModel.unsetDefaultProfile()
            if (!profilesModel.defaultProfile) Executor.deleteSavedPassword(name)
        }
        close()
    }

    TWScrollArea {
        id: form
        anchors { fill: parent; bottomMargin: footer.height }
        filled: true
        spacing: 8

        FormRow {
            text: qsTr("Use as default")
            controlWidth: 330
            TWSwitch {
                id: useAsDefault
                type: TWSwitchType.Small
            }
        }
        TWText {
            Layout.fillWidth: true
            Layout.leftMargin: parent.width - 330
            visible: text
            type: TWTextType.Small
            wrapMode: Text.Wrap
            text: savedKey && savedKey.pin ? qsTr("The password and PIN of its key will be saved, too")
                : savedKey ? qsTr("The password of its key will be saved, too")
                : losesPasswords ? qsTr("Its saved passwords will be deleted, too") : ""
        }
        FormRow {
            text: qsTr("Name")
            controlWidth: 330
            // Only new profiles follow their address.
            NameField {
                id: nameField
                address: isNew ? firstAddress : ""
                placeholderText: firstAddress
            }
        }
        FormRow {
            text: qsTr("Authentication type")
            controlWidth: 330
            TWComboBox {
                id: authentication
                enabled: !isK3
                model: [qsTr("Certificate"), qsTr("Login/password")]  // as Executor counts them
                onActivated: if (index === Executor.LoginAuth) login.forceActiveFocus()
            }
        }
        FormRow {
            visible: isK3
            text: qsTr("Protocol type")
            controlWidth: 330
            TWComboBox {
                id: protocol
                model: ["UDP", "TCP"]  // as Executor counts them
                onActivated: servers.changeProtocol()
            }
        }
        FormRow {
            visible: byCertificate
            text: qsTr("Certificate")
            controlWidth: 330
            TWComboBox {
                id: certificate
                model: userCertsModel
                textRole: "name"
                valueRole: "serialData"
                currentIndex: -1
                noteOf: function(row) {
                    var end = validity(row)
                    return [end, end && userCertsModel.getKeyNameForCert(row)].filter(Boolean).join(", ")
                }
                infoMessage: validity(currentIndex)
                infoMessageVisible: true
                onActivated: chooseCertificate(index)
            }
        }
        TWButton {
            Layout.leftMargin: parent.width - 330
            visible: byCertificate
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Clear")
            enabled: certificate.currentIndex >= 0 || keyContainer.text !== ""
            onClicked: chooseCertificate(-1)
        }
        FormRow {
            visible: byCertificate
            text: qsTr("Key container")
            controlWidth: 330
            ChosenField {
                id: keyContainer
                actionButton { iconItem.name: "base_key"; enabled: certificate.currentIndex >= 0 }
                onActionButtonPressed: {
                    keyPanel.protocolVersion = isK3 ? Executor.K3PROTO : Executor.K4PROTO
                    keyPanel.certificateIndex = userCertsModel.get(certificate.currentIndex).index
                    keyPanel.open()
                }
            }
        }
        FormRow {
            visible: !byCertificate
            text: qsTr("Login")
            controlWidth: 330
            TWTextField {
                id: login
                isError: !activeFocus && !text.trim()
                errorMessage: qsTr("Field must not be empty")
                textFieldItem.maximumLength: 64
            }
        }
        FormRow {
            visible: !byCertificate
            text: qsTr("Password")
            controlWidth: 330
            StoredPasswordField { id: password }
        }
        ServerList {
            id: servers
            profileIndex: modelIndex
            protocol: transportProtocol
            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.topMargin: 8
        }
    }
    PanelFooter {
        id: footer
        firstButton {
            text: isNew ? qsTr("Create") : qsTr("Save")
            enabled: profileName && (byCertificate || login.text.trim())
        }
        onAccepted: save()
        onRejected: close()
    }

    KeyStoragePanel {
        id: keyPanel
        onKeyContainerSelected: {
            var storage = storagesModel.get(storageModelIndex, false)
            keyContainer.text = "%1/%2".arg(storage.printable_name).arg(keyName)
            panel.key = { keyStoragePath: storage.mount_point, keyStorageType: storage.kstype, keyContainer: keyName,
                          keyIndex: keyIndex, keyPassword: keyPassword, pin: storagePin }
        }
    }
}
