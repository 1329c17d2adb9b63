import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import StoragesModel 1.0
import "../Dialogs"
import "../Parts"

// Lets the user choose the key that belongs to a profile's certificate, and prove to know its password.
TWPanel {
    id: panel

    property string certificateIndex  // in its store, in hexadecimal
    property int protocolVersion: Executor.K4PROTO

    // Storages are known by their path: the list may change at any time.
    property var chosen: null  // the last choice that was made: the storage's path and the key's index

    signal keyContainerSelected(int storageModelIndex, string storagePin, string keyName, int keyIndex, string keyPassword)

    function clearSelectedKey() {
        chosen = null
        keys.pin = ""
    }

    function rowOf(path) {
        for (var row = storagesModel.rowCount() - 1; row >= 0; --row)
            if (String(storagesModel.getStoragePath(row)) === path) return row
        return -1
    }

    function begin() {
        var isFirstLocal = storagesModel.rowCount() > 0 && storagesModel.getStorageType(0) === StoragesModel.FS
        choose(chosen ? rowOf(chosen.path) : isFirstLocal ? 0 : -1)
        for (var row = 0; chosen && row < keys.count; ++row)
            if (keys.get(row).keyIndex === chosen.keyIndex) table.selectionSource.select(row)
    }

    function choose(row) {
        storages.currentIndex = row
        if (!keys.show(row, pinDialog)) tellFailure()
    }
    function tellFailure() { mainWindow.tell(qsTr("Error"), qsTr("Failed to get list of key containers")) }

    function refresh() {
        storagesModel.refreshStoragesList()
        choose(rowOf(keys.path))
    }

    // The password has to open the key, and the key to fit the certificate.
    function take(key, password) {
        var row = rowOf(keys.path)
        if (storagesModel.checkKeyPassword(row, keys.pin, certificateIndex, key.keyIndex, password, protocolVersion) < 0)
            return mainWindow.tell(qsTr("Error"), qsTr("Error decrypting the key with the specified password. "
                                                       + "The wrong password or key container may have been selected."))
        chosen = { path: keys.path, keyIndex: key.keyIndex }
        keyContainerSelected(row, keys.pin, key.keyName, key.keyIndex, password)
        passwordDialog.close()
        close()
    }

    panelTitle: qsTr("Key container")
    panelOpenedWidth: 446
    onOpenedChanged: if (opened) begin()
    onProtocolVersionChanged: clearSelectedKey()

    KeyList { id: keys }

    ColumnLayout {
        anchors { fill: parent; margins: 16; bottomMargin: footer.height + 16 }
        spacing: 8

        RowLayout {
            spacing: 8
            TWText {
                Layout.rightMargin: 24
                type: TWTextType.Small
                text: qsTr("Storage type")
            }
            TWComboBox {
                id: storages
                Layout.fillWidth: true
                model: storagesModel
                textRole: "text"
                currentIndex: -1
                placeholderText: qsTr("Select key storage")
                Accessible.name: qsTr("Storage type")
                onActivated: choose(index)
            }
            TWTButton {
                text: qsTr("Refresh")
                iconItem.name: "base-actions_refresh"
                onClicked: refresh()
            }
        }
        TWText {
            Layout.topMargin: 15
            type: TWTextType.Small
            text: qsTr("List of containers")
        }
        SearchField {
            id: search
            Layout.fillWidth: true
        }
        TWTableView {
            id: table
            Layout.fillWidth: true
            Layout.fillHeight: true
            sourceModel: keys
            filterString: search.text
            sortIndicatorColumn: -1
            emptyDataText: qsTr("No Data")
            onRowDoubleClick: footer.accepted()
            TWTableViewColumn { role: "keyName"; title: qsTr("Container") }
        }
    }
    PanelFooter {
        id: footer
        firstButton {
            text: qsTr("Choose")
            enabled: table.selectionSource.count === 1
        }
        onAccepted: {
            passwordDialog.key = Object.assign({}, keys.get(table.selectionSource.selection()[0]))
            if (!storagesModel.isUsbStorage(rowOf(keys.path))) return passwordDialog.open()
            mainWindow.confirm(qsTr("Attention!"), qsTr("The key will be copied to the system storage. Continue?"),
                               qsTr("Yes"), passwordDialog.open, null, qsTr("No"))
        }
        onRejected: close()
    }

    PinDialog {
        id: pinDialog
        onUnlocked: if (!keys.read(storage, pin)) tellFailure()
    }
    CustomPasswordDialog {
        id: passwordDialog

        property var key: ({ keyName: "" })

        headerText: qsTr("Enter password for key container")
        passwordOwnerType: qsTr("Key container")
        passwordOwner: key.keyName
        confirmationVisible: false
        storePassRowVisible: false
        firstButtonText: qsTr("Continue")
        onAccepted: take(key, passwordValue)
        onRejected: close()
    }
}
