import QtQuick 2.15
import twcomponents 2.0
import "../parts"

// The top-level rows of any model, by TWTableViewColumns.
RowsView {
    id: control

    property bool deselectingInSingleMode: true  // by another click
    property int sortIndicatorColumn: 0
    property int sortIndicatorOrder: Qt.AscendingOrder

    property bool pagingEnabled: false
    property int elementsInPage: 25
    property alias currentPage: control.rows.page  // from 1
    readonly property int numberOfPage: rows.pageCount

    readonly property TableSelection selectionSource: TableSelection { rows: control.rows }

    // By a double click or Return.
    signal rowDoubleClick(int rowInModel)

    function sortBy(column) {
        if (column === sortIndicatorColumn)
            sortIndicatorOrder = sortIndicatorOrder === Qt.AscendingOrder ? Qt.DescendingOrder : Qt.AscendingOrder
        sortIndicatorColumn = column
    }

    rows.pageSize: pagingEnabled ? elementsInPage : 0
    rows.sortColumn: columns[sortIndicatorColumn] && columns[sortIndicatorColumn].enableSort ? sortIndicatorColumn : -1
    rows.descending: sortIndicatorOrder === Qt.DescendingOrder
    onPicked: rows.pick(position, modifiers)
    onPickedAgain: if (deselectingInSingleMode && !modifiers) selectionSource.clear()
    onOpened: rowDoubleClick(sourceIndex.row)
}
