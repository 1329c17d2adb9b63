import QtQuick 2.15
import QtQml.Models 2.15
import twcomponents 2.0
import "../parts"

// The rows of any model with their children, by TWTreeViewColumns. Speaks indexes of the source model
// everywhere.
RowsView {
    id: control

    // What the filter leaves.
    readonly property QtObject model: QtObject {
        readonly property int count: control.rows.topLevelCount

        function index(row, column) { return control.rows.topLevelIndex(row, column) }
        function mapToSource(index) { return index }
    }
    readonly property ItemSelectionModel selection: ItemSelectionModel {}

    // By a double click or Return.
    signal rowDoubleClick(var index)

    function expand(index) { rows.setExpanded(index, true) }
    function isExpanded(index) { return rows.isExpanded(index) }

    rows.tree: true
    rows.selection: selection
    Accessible.role: Accessible.Tree
    onPicked: rows.selection.setCurrentIndex(rows.sourceIndex(position), ItemSelectionModel.ClearAndSelect)
    onOpened: rowDoubleClick(sourceIndex)

    Keys.onLeftPressed: fold(false)
    Keys.onRightPressed: fold(true)

    // Left closes a row or leads to its parent, Right opens it or leads to its first child.
    function fold(open) {
        var current = selection.currentIndex
        if (!current.valid) return
        if (rows.isExpanded(current) !== open && sourceModel.hasChildren(current)) rows.setExpanded(current, open)
        else if (!open && current.parent.valid) move(rows.positionOf(current.parent))
        else if (open && sourceModel.hasChildren(current)) move(rows.positionOf(current) + 1)
    }
}
