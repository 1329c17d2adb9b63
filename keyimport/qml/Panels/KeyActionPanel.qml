import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Copies or moves a key container into another storage.
TWPanel {
    id: panel

    property bool moveMode: false
    property var key: ({ name: "", storage: "" })
    property var destination: null  // with its PIN, which stays no longer than the panel

    function start(chosen, move) {
        key = chosen
        moveMode = move
        open()
    }

    panelTitle: moveMode ? qsTr("Move private key") : qsTr("Copy private key")
    panelOpenedWidth: 500
    onOpenedChanged: destination = null

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 12

        FormRow {
            text: qsTr("Private key")
            controlWidth: 320
            TWTextField {
                enabled: false
                text: panel.key.name
            }
        }
        FormRow {
            text: qsTr("From storage")
            controlWidth: 320
            TWTextField {
                enabled: false
                text: panel.key.storage
            }
        }
        FormRow {
            text: qsTr("Destination storage")
            controlWidth: 320
            ChosenField {
                placeholderText: qsTr("Select key storage")
                actionButton.iconItem.name: "base-actions_add"
                text: destination ? destination.printable_name : ""
                onActionButtonPressed: storagePicker.open()
            }
        }
    }
    PanelFooter {
        firstButton {
            text: moveMode ? qsTr("Move") : qsTr("Copy")
            enabled: destination !== null
        }
        onAccepted: {
            var chosen = destination
            close()  // before what may take long: the next may be open by then
            if (moveMode) keysStoragesModel.moveKey(mainWindow.indexOf(panel.key), chosen)
            else keysStoragesModel.copyKey(mainWindow.indexOf(panel.key), chosen)
        }
        onRejected: close()
    }

    StoragePicker {
        id: storagePicker
        onStorageSelected: destination = storage
    }
}
