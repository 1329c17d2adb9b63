import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import TlsResourcesModel 1.0
import "../Parts"

// One TLS server.
TWPanel {
    id: panel

    property TlsResourcesModel model
    property var item: null  // or null for a new one
    readonly property var stored: item || { name: "", host: "" }

    signal saved(var values)

    function edit(server) {
        item = server
        addressField.show(stored.host.trim())
        name.text = stored.name.trim() === addressField.host ? "" : stored.name.trim()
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
                address: addressField.host
            }
        }
        FormRow {
            text: qsTr("Address")
            controlWidth: 350
            AddressField {
                id: addressField
                isTaken: host && host !== stored.host && panel.model.checkIfServerIsAlreadyAdded(host)
                takenMessage: qsTr("Server with such address is already added")
            }
        }
    }
    PanelFooter {
        firstButton {
            text: item ? qsTr("Save") : qsTr("Add")
            enabled: addressField.isValid && (!item || addressField.host !== stored.host || name.name !== stored.name)
        }
        onAccepted: {
            close()  // before what may take long: the next may be open by then
            saved({ name: name.name, host: addressField.host })
        }
        onRejected: close()
    }
}
