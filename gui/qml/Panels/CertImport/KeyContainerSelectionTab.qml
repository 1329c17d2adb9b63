import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../../Dialogs"
import "../../Parts"

// Where the private key of the certificate is: in a file, or in a container of a storage.
TWScrollArea {
    id: tab

    enum KeySource { FileSystem, Storage }

    property string certificatePath
    readonly property int source: sources.currentIndex
    readonly property string keyPath: file.text.trim()
    readonly property int storage: storages.currentIndex
    readonly property bool isValid: source === KeyContainerSelectionTab.Storage ? table.selectionSource.count > 0
                                                                                : keyPath !== ""

    function getSelectedKey() { return Object.assign({ pin: keys.pin }, keys.get(table.selectionSource.selection()[0])) }
    function clear() {
        file.text = ""
        sources.currentIndex = storages.currentIndex = -1
        table.selectionSource.clear()
    }
    function tellFailure() { mainWindow.tell(qsTr("Error"), qsTr("Failed to get list of key containers")) }

    KeyList { id: keys }
    PinDialog {
        id: pinDialog
        onUnlocked: if (!keys.read(storage, pin)) tellFailure()
    }

    FormRow {
        text: qsTr("Container source")
        labelWidth: 120
        controlWidth: 500
        TWComboBox {
            id: sources
            model: [qsTr("File system"), qsTr("Storage")]
            currentIndex: -1
            placeholderText: qsTr("Where is the private key?")
        }
    }
    FormRow {
        visible: source === KeyContainerSelectionTab.FileSystem
        text: qsTr("Filename")
        labelWidth: 120
        controlWidth: 500
        link.text: qsTr("View")
        link.onClicked: file.text = Executor.openFileDialog([], Executor.ExistingFile, certificatePath.replace(/[^/]*$/, ""))
        TWTextField { id: file }
    }
    FormRow {
        visible: source === KeyContainerSelectionTab.Storage
        text: qsTr("Storage")
        labelWidth: 120
        controlWidth: 500
        link {
            type: TWButtonType.Inline
            contentType: TWButtonContentType.IconOnly
            text: qsTr("Refresh")
            iconItem.name: "base-actions_refresh"
            onClicked: storages.refresh()
        }
        StorageChoice {
            id: storages
            placeholderText: qsTr("Select key storage")
            onChanged: if (!keys.show(currentIndex, pinDialog)) tellFailure()
        }
    }
    ColumnLayout {
        Layout.maximumWidth: 636
        visible: source === KeyContainerSelectionTab.Storage
        spacing: 8

        TWText { text: qsTr("List of containers") }
        SearchField {
            id: search
            Layout.fillWidth: true
        }
        TWTableView {
            id: table
            Layout.fillWidth: true
            Layout.preferredHeight: 200
            sourceModel: keys
            filterString: search.text
            emptyDataText: qsTr("No Data")
            TWTableViewColumn {
                role: "keyName"
                title: qsTr("Container")
            }
        }
    }
}
