import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Which of the keys that other programs have made.
Picker {
    id: picker

    signal keySelected(var key)

    function begin() {
        storagesModel.importedKeys = true
        var row = 0
        while (row < storagesModel.rowCount() && storagesModel.isPinRequired(row)) ++row
        storages.currentIndex = row < storagesModel.rowCount() ? row : -1
        list()
    }
    function list() {
        keys.clear()
        storagesModel.pin = ""  // was for the storage before
        if (storages.currentIndex < 0) return
        if (storagesModel.isPinRequired(storages.currentIndex)) unlockDialog.ask(storages.currentIndex)
        else show()
    }
    function show() {
        var names = storagesModel.get(storages.currentIndex, true).keys_list || []
        names.forEach(function(name) { keys.append({ name: name }) })
    }

    panelTitle: qsTr("Select private key")
    columnRole: "name"
    columnTitle: qsTr("Key")
    table.sourceModel: keys
    table.filterString: search.text
    onOpenedChanged: {
        if (opened) begin()
        else storagesModel.pin = ""
    }
    onAccepted: {
        storagesModel.keyindex = table.selectionSource.selection()[0]
        var key = storagesModel.get(storages.currentIndex, true)
        if (!key.key_name) return list()  // pulled out since
        keySelected(key)
        close()
    }

    ListModel { id: keys }
    Connections {
        target: storagesModel
        function onModelReset() {  // the rows are others now
            storages.currentIndex = -1
            list()
        }
    }

    FormRow {
        width: parent.width
        text: qsTr("Key storage")
        controlWidth: 320
        TWComboBox {
            id: storages
            model: storagesModel
            textRole: "text"
            currentIndex: -1
            placeholderText: qsTr("Select key storage")
            onActivated: list()
        }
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
                storages.currentIndex = -1
                keys.clear()
            }
        }
    }

    UnlockDialog {
        id: unlockDialog
        onUnlocked: {
            storages.currentIndex = storage
            storagesModel.pin = pin
            show()
        }
    }
}
