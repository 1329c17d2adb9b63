import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Dialogs"
import "../Parts"

// Answers the controller's question for a key storage.
TWPanel {
    id: panel

    signal closed()

    function refresh() {
        storagesModel.refreshStoragesList()
        table.selectionSource.clear()
        table.selectionSource.select(0)
        table.forceActiveFocus()
    }
    // Without a selection it is the storage on top: the search may hide the first one.
    function choose() {
        var row = table.selectionSource.count ? table.selectionSource.selection()[0] : table.rows.sourceIndex(0).row
        if (row < 0) return
        if (storagesModel.isPinRequired(row)) pinDialog.ask(row)
        else answer(row, "")
    }
    function refuse() { Executor.setKeyStorageInfo("", "", Executor.KeyStorageRefused) }
    function answer(row, pin) {
        var storage = storagesModel.get(row, false)
        Executor.setKeyStorageInfo(storage.mount_point, pin, storage.kstype)
    }

    panelTitle: qsTr("Selecting a key store")
    onOpenedChanged: opened ? refresh() : closed()
    onClosed: pinDialog.close()

    ColumnLayout {
        anchors { fill: parent; margins: 16; bottomMargin: footer.height + 16 }
        spacing: 8

        TWToolBar {
            Layout.fillWidth: true
            TWTButton {
                text: qsTr("Refresh")
                iconItem.name: "base-actions_refresh"
                onClicked: refresh()
            }
            SearchField {
                id: search
                Layout.fillWidth: true
            }
        }
        TWTableView {
            id: table
            Layout.fillWidth: true
            Layout.fillHeight: true
            sourceModel: storagesModel
            filterString: search.text
            sortIndicatorColumn: -1
            emptyDataText: qsTr("No Data")
            onRowDoubleClick: choose()
            TWTableViewColumn { role: "text"; title: qsTr("Name") }
        }
    }
    PanelFooter {
        id: footer
        firstButton.text: qsTr("Select")
        onAccepted: choose()
        onRejected: refuse()
    }

    PinDialog {
        id: pinDialog
        headerText: qsTr("PIN")
        passwordType: qsTr("Enter PIN:")
        onUnlocked: panel.answer(storage, pin)  // the dialog has an answer() of its own
    }
}
