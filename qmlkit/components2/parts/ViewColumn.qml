import QtQuick 2.15

// What tables and trees know of a column.
QtObject {
    property string role
    property string title
    property url headerTitleIconSource
    property real width: 0  // 0: a share of what the others leave
    property real minimumWidth: 32
    property bool visible: true
    property bool resizable: true
    property bool enableSort: false
    property bool enableFilter: visible

    // How a value reads that isn't a text itself: for the plain cell, and for those who don't see its icon.
    // Also gets the values of all columns.
    property var textOf: function(value) { return value === undefined || value === null ? "" : String(value) }

    // Shows customStyleData: value, cells (the values of all columns, hidden ones included), selected,
    // dataModel (the source model) and style, which holds the source's row and the depth.
    property Component customDelegate
}
