import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// A header with rows below it: what tables and trees have in common.
T.Control {
    id: control

    default property list<ViewColumn> columns
    property var sourceModel
    property alias filterString: rows.filter
    readonly property real contentY: list.contentY - list.originY  // new rows may begin anywhere
    property string emptyDataText
    property string toolTipText
    property bool headerVisible: true

    property alias rows: rows
    readonly property SardenaTheme theme: ThemeState.currentTheme

    // A click or an arrow key on a row, the end of a click on the one that was selected alone, and a
    // double click or Return.
    signal picked(int position, int modifiers)
    signal pickedAgain(int position, int modifiers)
    signal opened(var sourceIndex)

    readonly property var columnList: Array.prototype.slice.call(columns)
    readonly property var columnWidths: layOut(list.width)
    readonly property int firstColumn: columnList.findIndex(function(column) { return column.visible })
    readonly property int lastColumn: columnList.map(function(column) { return column.visible }).lastIndexOf(true)

    // Every column gets what it wishes for. What remains goes to those without a width, or to the last
    // one; what is missing comes from the widest.
    function layOut(available) {
        var widths = [], sharing = [], last = -1, spare = available
        for (var i = 0; i < columns.length; ++i) {
            var column = columns[i]
            widths.push(column.visible ? Math.max(column.width, column.minimumWidth) : 0)
            spare -= widths[i]
            if (!column.visible) continue
            last = i
            if (!column.width) sharing.push(i)
        }
        if (!sharing.length && last >= 0) sharing.push(last)
        if (spare >= 0) {
            sharing.forEach(function(i) { widths[i] += spare / sharing.length })
            return widths
        }
        var narrow = 64
        var reducible = widths.reduce(function(sum, width) { return sum + Math.max(0, width - narrow) }, 0)
        return widths.map(function(width) { return width + spare * Math.max(0, width - narrow) / reducible })
    }

    function sortBy(column) {}

    // What cells of a column must be.
    function want(column, value) { rows.wanted = Object.assign({}, rows.wanted, { [column]: value }) }

    function move(position, modifiers) {
        position = Math.max(0, Math.min(position, list.count - 1))
        picked(position, modifiers || 0)
        list.positionViewAtIndex(position, ListView.Contain)
    }

    // As contentY tells it. Later, when the list has the rows that are new now.
    function scrollTo(y) { Qt.callLater(scroll, y) }
    function scroll(y) {
        list.forceLayout()
        list.contentY = list.originY + Math.max(0, Math.min(y, list.contentHeight - list.height))
    }

    implicitWidth: 400
    implicitHeight: header.height + 32 * Math.max(3, list.count)
    focusPolicy: Qt.StrongFocus
    hoverEnabled: true
    Accessible.role: Accessible.Table
    Accessible.name: columnList.map(function(column) { return column.visible ? column.title : "" })
                               .filter(Boolean).join(", ")

    Keys.onPressed: {
        var current = rows.positionOf(rows.selection.currentIndex)
        var page = Math.max(1, Math.floor(list.height / 32) - 1)
        var target = { [Qt.Key_Up]: current - 1, [Qt.Key_Down]: current + 1, [Qt.Key_PageUp]: current - page,
                       [Qt.Key_PageDown]: current + page, [Qt.Key_Home]: 0, [Qt.Key_End]: list.count }[event.key]
        var opens = event.key === Qt.Key_Return || event.key === Qt.Key_Enter
        if (target === undefined && !opens) return
        event.accepted = true
        if (!list.count) return
        if (!opens) move(target, event.modifiers)
        else if (current >= 0) opened(rows.sourceIndex(current))
    }

    Rows {
        id: rows
        source: control.sourceModel || null
        columns: control.columnList.map(function(column) { return column.role })
        searched: control.columnList.map(function(column, i) { return column.enableFilter ? i : -1 })
                                    .filter(function(i) { return i >= 0 })
        // Later, when the list has got its height.
        onTurnedTo: Qt.callLater(list.positionViewAtIndex, position, ListView.Contain)
    }

    background: Rectangle {
        radius: 6
        color: control.theme.surface
        border.color: control.theme.line

        // Otherwise the current row shows it.
        FocusRing {
            visible: control.visualFocus && (!list.count || rows.positionOf(rows.selection.currentIndex) < 0)
        }
    }
    contentItem: Item {
        HeaderRow {
            id: header
            view: control
            width: parent.width
            height: visible ? 32 : 0
            visible: control.headerVisible
        }
        ListView {
            id: list
            anchors { fill: parent; topMargin: header.height; leftMargin: 1; rightMargin: 1 }
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            reuseItems: true
            model: rows
            delegate: DataRow { view: control }
            T.ScrollBar.vertical: ScrollMark {}
        }
        TWText {
            anchors.centerIn: list
            visible: !list.count
            text: control.emptyDataText
            color: control.theme.muted
        }
        Tip {
            wanted: control.hovered
            text: control.toolTipText
        }
    }
}
