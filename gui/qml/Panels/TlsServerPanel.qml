import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import TlsResourcesModel 1.0
import "../Parts"
import "../Parts/addresses.js" as Addresses

// One TLS server.
TWPanel {
    id: panel

    property TlsResourcesModel model
    property var item: null  // or null for a new one
    readonly property var stored: item || { name: "", host: "" }
    readonly property string host: address.text.trim()
    readonly property bool isTaken: host && host !== stored.host && model.checkIfServerIsAlreadyAdded(host)

    signal saved(var values)

    function edit(server) {
        item = server
        address.text = stored.host.trim()
        name.text = stored.name.trim() === address.text ? "" : stored.name.trim()
        open()
    }

    panelTitle: item ? qsTr("Editing server informationе") : qsTr("Adding server")

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 12

        FormRow {
            text: qsTr("Name")
            controlWidth: 350
            NameField {
                id: name
                address: panel.host
            }
        }
        FormRow {
            text: qsTr("Address")
            controlWidth: 350
            TWTextField {
                id: address
                isError: !activeFocus && !Addresses.isHost(host) || isTaken
                errorMessage: !host ? qsTr("Address can not be empty")
                            : isTaken ? qsTr("Server with such address is already added")
                            : qsTr("Address does not match required format")
                validator: RegExpValidator { regExp: /[a-zA-Z0-9.-]{0,64}/ }
            }
        }
    }
    PanelFooter {
        firstButton {
            text: item ? qsTr("Save") : qsTr("Add")
            enabled: Addresses.isHost(host) && !isTaken && (!item || host !== stored.host || name.name !== stored.name)
        }
        onAccepted: {
            saved({ name: name.name, host: host })
            close()
        }
        onRejected: close()
    }
}
