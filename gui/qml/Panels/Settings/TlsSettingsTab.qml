import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import TlsSettingsModel 1.0
import "../../Dialogs"
import "../../Parts"

// How protected resources are reached.
SettingsTab {
    id: tab

    readonly property real fieldsAt: 246  // all of them, behind labels of two kinds

    function send() {
        var result = source.save()
        if (result === 0 && source.autoUpdate) Executor.checkConfigUpdate()
        return result
    }

    function chooseCertificate() {
        userCertsModel.refresh()
        if (userCertsModel.rowCount()) certificateWindow.open()
        else notifications.notify("Error", qsTr("No user certificate detected"), notifications.warning)
    }

    onStoredChanged: simple.wasChecking = true

    source: TlsSettingsModel {}
    controls: ({
        protocolVersion: protocol, defaultCertificateSubject: subject, defaultCertificateSerial: serial,
        validateCertificate: checking, autoUpdate: updating, checkUpdatePeriod: period, timeoutConnection: timeout,
        useMagma: magma, useGrasshopper: grasshopper, simpleMode: simple
    })

    Group {
        title: qsTr("User certificates")
        FormRow {
            text: qsTr("Default certificate")
            labelWidth: fieldsAt - 16
            controlWidth: 330
            link.text: qsTr("Reset")
            link.onClicked: subject.value = serial.value = ""
            ChosenField {
                id: subject

                property alias value: subject.text

                onActionButtonPressed: chooseCertificate()
            }
        }
    }
    Group {
        title: qsTr("Cipher suite parameters")
        Option { id: magma; enabled: !lockSettings; text: qsTr("Use cipher suite \"Magma\"") }
        Option { id: grasshopper; enabled: !lockSettings; text: qsTr("Use cipher suite \"Grasshopper\"") }
    }
    Group {
        title: qsTr("Server certificates")
        Option { id: checking; enabled: !simple.checked; text: qsTr("Verify the authenticity of certificates") }
    }
    Group {
        title: qsTr("Resource list updates")
        TWButton {
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Check for updates")
            onClicked: Executor.checkConfigUpdate()
        }
        Option { id: updating; enabled: !lockSettings; text: qsTr("Automatically check for updates") }
        Counter {
            id: period
            enabled: !lockSettings && updating.checked
            text: qsTr("Inspection frequency")
            unit: qsTr("hours")
            labelWidth: fieldsAt - 12
            to: 999
            isCircular: true
        }
        Counter {
            id: timeout
            enabled: !lockSettings && updating.checked
            text: qsTr("Connection timeout")
            unit: qsTr("seconds")
            labelWidth: fieldsAt - 12
            to: 999
            isCircular: true
        }
    }
    Group {
        title: qsTr("Connection")
        FormRow {
            text: qsTr("Protocol")
            labelWidth: fieldsAt - 16
            controlWidth: 330
            TWComboBox {
                id: protocol

                property alias value: protocol.currentIndex

                enabled: !lockSettings
                model: ["TLS v1.0", "TLS v1.2", "TLS v1.0, v1.2"]
            }
        }
        Option {
            id: simple

            property bool wasChecking: true  // server certificates, before this was switched on

            enabled: !lockSettings
            text: qsTr("Simplified connection mode")
            onToggled: {
                if (!checked) {
                    checking.checked = wasChecking
                    return
                }
                checked = false
                mainWindow.confirmLoss(qsTr("Simplified connection mode"),
                                       qsTr("Enabling simplified connection mode will result in lower security level! "
                                            + "Are you sure you want to enable it?"),
                                       qsTr("Yes"),
                                       function() {
                                           wasChecking = checking.checked
                                           checked = true
                                           checking.checked = false
                                       }, qsTr("No"))
            }
        }
    }
    Lock {
        tab: tab
        openTip: qsTr("Unlock settings")
    }

    QtObject {
        id: serial
        property string value
    }
    GetDefaultUserCertificateDialog {
        id: certificateWindow
        onCertificateChosen: {
            subject.value = commonName
            serial.value = serialNumber
        }
    }
}
