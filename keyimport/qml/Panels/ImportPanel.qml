import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Makes a key container of a key that another program has made.
TWPanel {
    id: panel

    property var keyToImport: null
    property var destinationStorage: null

    panelTitle: qsTr("Import private key")
    panelOpenedWidth: 500
    onOpenedChanged: keyToImport = destinationStorage = null

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 12

        FormRow {
            text: qsTr("Private key")
            controlWidth: 320
            ChosenField {
                placeholderText: qsTr("Select private key")
                actionButton.iconItem.name: "base-actions_add"
                text: keyToImport ? keyToImport.printable_name + "/" + keyToImport.key_name : ""
                onActionButtonPressed: keyPicker.open()
            }
        }
        FormRow {
            text: qsTr("Key storage")
            controlWidth: 320
            ChosenField {
                placeholderText: qsTr("Select key storage")
                actionButton.iconItem.name: "base-actions_add"
                text: destinationStorage ? destinationStorage.printable_name : ""
                onActionButtonPressed: storagePicker.open()
            }
        }
    }
    PanelFooter {
        firstButton {
            text: qsTr("Import")
            enabled: keyToImport !== null && destinationStorage !== null
        }
        onAccepted: importKeyModel.importKey(keyToImport.mount_point, destinationStorage.mount_point, keyToImport.key_path,
                                             keyToImport.pin, destinationStorage.pin, keyToImport.key_name,
                                             keyToImport.kstype, destinationStorage.kstype)
        onRejected: close()
    }

    KeyPicker {
        id: keyPicker
        onKeySelected: keyToImport = key
    }
    StoragePicker {
        id: storagePicker
        onStorageSelected: destinationStorage = storage
    }
}
