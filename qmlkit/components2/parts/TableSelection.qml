import QtQuick 2.15
import twcomponents 2.0

// What is selected in a table, as rows of its source model. Rows that the filter or another page hides
// leave it; a reset of the model clears it.
QtObject {
    property Rows rows
    readonly property int count: rows ? rows.selectedCount : 0

    // In the order in which they are shown. Whoever binds to it hears of each change through selectedCount,
    // which tells even when it stays the same.
    function selection() { return rows.selectedCount ? rows.selectedRows() : [] }
    function select(row) { rows.turnTo(row); rows.select(row, true) }
    function deselect(row) { rows.select(row, false) }
    function clear() { rows.selection.clear() }
}
