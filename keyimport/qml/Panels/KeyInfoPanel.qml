import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// A key container, and until when its password holds.
TWPanel {
    id: panel

    property var key: ({ name: "", storage: "" })

    function show(chosen) {
        key = chosen
        date.text = key.expirationDate
        open()
    }

    panelTitle: qsTr("Key container information")

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 12

        FormRow {
            text: qsTr("Key storage")
            controlWidth: 320
            TWTextField {
                enabled: false
                text: panel.key.storage
            }
        }
        FormRow {
            text: qsTr("Private key")
            controlWidth: 320
            TWTextField {
                enabled: false
                text: panel.key.name
            }
        }
        FormRow {
            text: qsTr("Password expiration date")
            controlWidth: 320
            ChosenField {
                id: date
                actionButton.iconItem.name: "base-actions_refresh"
                actionButton.enabled: !/^[0-9]/.test(text)  // only then it's a date
                onActionButtonPressed: text = keysStoragesModel.updateExpirationDate(panel.key)
            }
        }
    }
    PanelFooter {
        firstButton.visible: false
        secondButton.text: qsTr("Close")
        onRejected: close()
    }
}
