import QtQuick 2.15
import twcomponents 2.0
import "../Parts"

// Lets the user choose a row of a table.
TWPanel {
    id: panel

    default property alias items: top.data  // above the table
    property alias table: table
    property alias columnRole: column.role
    property alias columnTitle: column.title

    signal accepted()

    panelOpenedWidth: 500

    Column {
        id: top
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 12
    }
    TWTableView {
        id: table
        anchors { left: parent.left; right: parent.right; top: top.bottom; bottom: footer.top; margins: 16 }
        emptyDataText: qsTr("No Data")
        onRowDoubleClick: panel.accepted()
        TWTableViewColumn { id: column }
    }
    PanelFooter {
        id: footer
        firstButton {
            text: qsTr("Select")
            enabled: table.selectionSource.count > 0
        }
        onAccepted: panel.accepted()
        onRejected: close()
    }
}
