import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import Enums 1.0
import QmlExecutor 1.0
import "../Dialogs"
import "../Parts"

// The user's profiles, and what can be done with one of them.
Rectangle {
    id: page

    enum Hints { SelectServer = 1, IterateServers = 2 }

    // The selected profile, by its name: rows change whenever the list is read again. Whoever sets
    // another one gets it shown, wherever it is in the list.
    property string selectedProfile
    property bool isToBeShown: true
    readonly property bool hasSelection: table.selectionSource.count === 1

    function rowOf(name) {
        for (var row = profilesModel.rowCount() - 1; row >= 0; --row)
            if (profilesModel.getProfileName(row) === name) return row
        return -1
    }
    function isCurrent(name) { return Executor.currentConnection !== "" && Executor.currentConnection === name }

    function addressesOf(profile) {
        return (profile.connections || []).map(function(connection) { return connection.address })
    }

    // To choose from: a gateway may listen on several ports.
    function serversOf(profile) {
        var addresses = addressesOf(profile)
        if (new Set(addresses).size === addresses.length) return addresses
        var byUdp = profile.versionAs === Executor.K3PROTO && profile.protocol === Executor.UDP
        return profile.connections.map(function(connection) {
            return connection.address + ":" + (byUdp ? connection.udpPort : connection.tcpPort)
        })
    }

    // Connects. With several addresses, the user chooses one, or the service tries them in their order.
    function connect(profileIndex, hint) {
        var profile = profilesModel.get(profileIndex)
        var name = profile.profileName, addresses = addressesOf(profile)
        if (!addresses.length) {
            notifications.notify(qsTr("Connecting to server"),
                                 qsTr("The profile has no addresses defined to establish connection with server"),
                                 notifications.information)
        } else if (isCurrent(name)) {
            mainWindow.tell(qsTr("Information"), qsTr("This profile is already connected"))
        } else if (Executor.currentConnection) {
            insteadOfCurrent(function() { connectTo(name, -1) })
        } else if (hint !== ProfilesPage.SelectServer || addresses.length < 2) {
            connectTo(name, -1)
        } else {
            Object.assign(serverDialog.load(), { profile: name, accessServersModel: serversOf(profile) })
            serverDialog.open()
            mainWindow.activateAppWindow()
        }
    }
    // Ends the current connection for another one, if the user agrees. One that isn't there yet and asks for
    // something ends at once: its question would stay in front, and get the password that is meant for the other.
    function insteadOfCurrent(connect, refuse) {
        if (Executor.question && Executor.connectionState !== Enums.STATE_CONNECTED) {
            Executor.disconnectLink()
            return connect()
        }
        mainWindow.confirm(qsTr("Attention"),
                           qsTr("The current connection will be terminated. Continue the operation?"),
                           qsTr("Continue"),
                           function() {
                               Executor.disconnectLink()
                               connect()
                           },
                           function() {
                               notifications.notify(qsTr("Connecting"), qsTr("Action canceled by user"),
                                                    notifications.information)
                               if (refuse) refuse()
                           })
    }
    // Anew, as its passwords may have been saved or dropped since, but not under an open editor: that would
    // lose the addresses which are being changed.
    function read(name) { return profilesModel.get(rowOf(name), !profilesModel.is_profile_locked) }
    function connectTo(name, address) {
        profilesModel.refresh()  // in a home that was restored, or is shared, another one may be the default by now
        if (name === profilesModel.defaultProfile) return Executor.connectWithDefaultProfile(address)
        var profile = read(name)
        Executor.connectWithProfile(name, profile.password, profile.pin, address)
    }

    function editProfile(index) {
        var panel = profilePanel.load()
        if (panel.opened) return  // an import may end while another profile is edited
        userCertsModel.refresh()
        panel.modelIndex = index
        panel.open()
    }
    function edit(row) {
        if (!isCurrent(profilesModel.getProfileName(row))) return editProfile(row)
        mainWindow.tell(qsTr("Attention"),
                        qsTr("A connection has been established using the selected profile. Profile editing is prohibited"))
    }

    function remove(name) {
        if (isCurrent(name)) return mainWindow.tell(qsTr("Error"), qsTr("Unable to delete the connected profile"))
        mainWindow.confirmDeletion(qsTr("Deleting profile"),
                                   qsTr("Are you sure you want to delete the selected profile?") + "\n\n" + name,
                                   function() { profilesModel.remove(rowOf(name)) })
    }

    function changeDefault(name) {
        var before = profilesModel.defaultProfile
        if (before === name) return unsetDefault(name)
        mainWindow.confirm(qsTr("Attention"),
                           before ? qsTr("Set profile \"%1\" as default instead of profile \"%2\"?").arg(name).arg(before)
                                  : qsTr("Set profile \"%1\" as default?").arg(name),
                           qsTr("Set"), function() { profilesModel.setDefaultProfile(name) })
    }
    function unsetDefault(name) {
        var profile = read(name)
        var losses = profile.hasStoredPassword || profile.pin ? "\n\n" + qsTr("Its saved passwords will be deleted, too.") : ""
        mainWindow.confirmLoss(qsTr("Attention"), qsTr("Unset profile \"%1\" as default?").arg(name) + losses, qsTr("Unset"),
                               function() {
                                   profilesModel.unsetDefaultProfile()
                                   if (!profilesModel.defaultProfile) Executor.deleteSavedPassword(name)
                               })
    }

    function importProfile() {
        var path = Executor.openFileDialog([qsTr("%1 (*.apcfg *.ts4)").arg(qsTr("Configuration files"))],
                                           Executor.ExistingFile)
        if (path) Executor.importProfile(path)
    }

    function updateConnectBtnEnabledStatus() {
        var profile = hasSelection ? profilesModel.get(table.selectionSource.selection()[0]) : {}
        connectButton.enabled = Executor.connectionState === Enums.STATE_FREE && !Executor.isConnectBlock
                && Boolean(profile.authenticationType === Executor.LoginAuth
                           ? profile.login
                           : profile.certificate && profile.keyContainer && addressesOf(profile).length)
    }

    // After a refresh the same profile is selected as before, if it is in sight; at first, the default one
    // or else the one on top.
    function restoreSelection() {
        welcome.visible = profilesModel.rowCount() === 0
        var name = selectedProfile || profilesModel.defaultProfile
        var row = name ? rowOf(name) : table.rows.sourceIndex(0).row
        table.selectionSource.clear()
        if (row < 0) return
        if (isToBeShown) table.selectionSource.select(row)
        else table.rows.select(row, true)
        isToBeShown = false
    }

    color: ThemeState.currentTheme.defaultWindowColor
    onSelectedProfileChanged: isToBeShown = true
    Component.onCompleted: restoreSelection()

    Connections {
        target: profilesModel
        function onProfilesChanged() { Qt.callLater(restoreSelection) }
    }
    Connections {
        target: profilePanel.item
        function onOpenedChanged() {
            var panel = profilePanel.item
            if (panel.opened || rowOf(panel.savedName) < 0) return
            selectedProfile = panel.savedName
            isToBeShown = true
            Qt.callLater(restoreSelection)
        }
    }
    Connections {
        target: table.rows
        function onSelectedCountChanged() {
            if (hasSelection) {
                selectedProfile = profilesModel.getProfileName(table.selectionSource.selection()[0])
                isToBeShown = false
            }
            updateConnectBtnEnabledStatus()
        }
    }

    ColumnLayout {
        anchors { fill: parent; margins: 16 }
        spacing: 8

        TWToolBar {
            Layout.fillWidth: true
            spacing: 2

            TWButton {
                id: connectButton
                type: TWButtonType.InlineAccent
                text: qsTr("Connect")
                enabled: false
                onClicked: connect(table.selectionSource.selection()[0], ProfilesPage.SelectServer)
            }
            TWButton {
                type: TWButtonType.InlineAccent
                text: qsTr("Disconnect")
                enabled: Executor.connectionState === Enums.STATE_CONNECTED
                         || Executor.connectionState === Enums.STATE_RECONNECTING
                onClicked: tray.disconnect()
            }
            TWTButton {
                text: qsTr("Add")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_add.svg"
                onClicked: editProfile(-1)
            }
            TWTButton {
                text: qsTr("Edit")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_edit.svg"
                enabled: hasSelection
                onClicked: edit(table.selectionSource.selection()[0])
            }
            TWTButton {
                text: qsTr("Delete")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_delete.svg"
                enabled: hasSelection
                onClicked: remove(selectedProfile)
            }
            TWTButton {
                text: qsTr("Import")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_import.svg"
                onClicked: importProfile()
            }
            TWTButton {
                text: qsTr("Refresh")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_refresh.svg"
                onClicked: profilesModel.refresh()
            }
            TWTButton {
                text: qsTr("Set default profile")
                iconItem.source: "qrc:/icons/icons_2.0/16x16/users/users_profile_default.svg"
                enabled: hasSelection
                onClicked: changeDefault(selectedProfile)
            }
            TWDropDown {
                type: TWButtonType.Inline
                contentType: TWButtonContentType.IconOnly
                text: qsTr("Delete saved passwords")
                iconItem.name: "additional-actions_clear"
                menuWidth: 250
                menu: TWContextMenu {
                    TWContextMenuItem {
                        text: qsTr("Delete profile saved password")
                        enabled: hasSelection
                        onClicked: {
                            var name = selectedProfile
                            mainWindow.confirmDeletion(text, qsTr("Would you like to delete saved password for profile \"%1\"?").arg(name),
                                                       function() { Executor.deleteSavedPassword(name) })
                        }
                    }
                    TWContextMenuItem {
                        text: qsTr("Delete all saved passwords")
                        onClicked: mainWindow.confirmDeletion(text, qsTr("Would you like to delete all saved passwords?"),
                                                              Executor.deleteAllSavedPassword)
                    }
                }
            }
            SearchField {
                id: search
                Layout.fillWidth: true
                Layout.leftMargin: 6
            }
        }
        TWTableView {
            id: table
            Layout.fillWidth: true
            Layout.fillHeight: true
            sourceModel: profilesModel
            filterString: search.text
            pagingEnabled: true
            deselectingInSingleMode: false
            sortIndicatorColumn: 1
            emptyDataText: qsTr("No Data")
            onRowDoubleClick: edit(rowInModel)

            TWTableViewColumn {
                role: "isDefault"
                width: 50
                resizable: false
                textOf: function(isDefault) { return isDefault ? qsTr("Default profile") : "" }
                customDelegate: Item {
                    TWIcon {
                        anchors.centerIn: parent
                        visible: customStyleData.value
                        source: "qrc:/icons/icons_2.0/16x16/users/users_profile_default.svg"
                    }
                }
            }
            TWTableViewColumn {
                role: "name"
                title: qsTr("Name")
                width: 250
                enableSort: true
                customDelegate: ProfileName {}
            }
            TWTableViewColumn {
                role: "address"
                title: qsTr("Address")
                minimumWidth: mainWindow.isNarrow ? 160 : 250  // it's the name that tells profiles apart
                enableSort: true
            }
            TWTableViewColumn {
                role: "status"
                title: qsTr("State")
                minimumWidth: mainWindow.isNarrow ? 170 : 300
                enableSort: true
            }
            TWTableViewColumn {
                role: "certificateData"
                title: qsTr("Cert")
                minimumWidth: 300
                enableSort: true
                enableFilter: true
                visible: false
            }
        }
        PagingBar {
            Layout.fillWidth: true
            table: table
        }
    }

    // The first steps of a newcomer.
    Row {
        id: welcome
        parent: table
        anchors { centerIn: parent; verticalCenterOffset: 52 }
        visible: false
        spacing: 12

        TWButton {
            type: TWButtonType.Accent
            text: qsTr("Import a profile")
            onClicked: importProfile()
        }
        TWButton {
            text: qsTr("Add a profile")
            onClicked: editProfile(-1)
        }
    }

    OnDemand {
        id: serverDialog

        ChooseAccessServerDialog {
            property string profile

            headerText: qsTr("Server selecting")
            onFirstButtonClicked: {
                close()
                connectTo(profile, accessServerIndex)
            }
            onSecondButtonClicked: close()
        }
    }
}
