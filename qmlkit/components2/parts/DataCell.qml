import QtQuick 2.15
import twcomponents 2.0

// One cell: its value as text, or what the column's own delegate makes of it.
Item {
    id: cell

    property Item row
    property ViewColumn column
    property var value
    property bool isFirst: false  // where a tree shows its levels

    readonly property bool inTree: row.view.rows.tree && isFirst

    height: 32
    visible: column.visible
    Accessible.role: Accessible.Cell
    Accessible.name: text.text

    Loader {
        active: cell.inTree
        sourceComponent: MouseArea {
            x: 4 + 20 * cell.row.entry.depth
            width: 28
            height: 32
            enabled: cell.row.entry.hasChildren
            onClicked: cell.row.view.rows.setExpanded(cell.row.entry.sourceIndex, !cell.row.entry.isExpanded)

            TWIcon {
                anchors.centerIn: parent
                width: 14
                height: 14
                visible: parent.enabled
                name: cell.row.entry.isExpanded ? "table_table_down" : "table_table_right"
                color: cell.row.view.theme.muted
            }
        }
    }
    Item {
        id: place
        x: cell.inTree ? 36 + 20 * cell.row.entry.depth : 12
        width: Math.max(0, parent.width - x - 8)
        height: 32

        Label {
            id: text
            anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }
            visible: !cell.column.customDelegate
            elide: Text.ElideRight
            maximumLineCount: 1  // others would lie on the next rows
            text: cell.column.textOf(cell.value, cell.row.entry.cells)
        }
        HoverTip { text: text.visible && text.truncated ? text.text : "" }
        Loader {
            readonly property QtObject customStyleData: QtObject {
                readonly property var value: cell.value
                readonly property bool selected: cell.row.entry.isSelected
                readonly property var cells: cell.row.entry.cells
                readonly property var dataModel: cell.row.view.sourceModel
                readonly property QtObject style: QtObject {
                    readonly property int row: cell.row.entry.sourceIndex.row
                    readonly property int depth: cell.row.entry.depth
                }
            }

            anchors.fill: parent
            sourceComponent: cell.column.customDelegate
        }
    }
}
