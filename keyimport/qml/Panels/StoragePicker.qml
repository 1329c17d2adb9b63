import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Where a key is to go.
Picker {
    signal storageSelected(var storage)

    function take(row) {
        storageSelected(storagesModel.get(row))
        close()
    }

    panelTitle: qsTr("Select destination key storage")
    columnRole: "text"
    columnTitle: qsTr("Storage")
    table.sourceModel: storagesModel
    table.filterString: search.text
    onOpenedChanged: {
        storagesModel.pin = ""
        if (!opened) return
        storagesModel.importedKeys = false
        table.selectionSource.clear()
    }
    onAccepted: {
        var row = table.selectionSource.selection()[0]
        if (storagesModel.isPinRequired(row)) unlockDialog.ask(row)
        else take(row)
    }

    RowLayout {
        width: parent.width
        SearchField {
            id: search
            Layout.fillWidth: true
        }
        TWButton {
            text: qsTr("Refresh")
            onClicked: {
                storagesModel.refreshStoragesList()
                table.selectionSource.clear()
            }
        }
    }

    UnlockDialog {
        id: unlockDialog
        onUnlocked: {
            storagesModel.pin = pin
            take(storage)
        }
    }
}
