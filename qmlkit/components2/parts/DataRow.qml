import QtQuick 2.15
import twcomponents 2.0

// One row of a RowsView.
MouseArea {
    id: line

    property Item view
    readonly property var entry: model  // with the roles of Rows
    property bool wasSelectedAlone
    property bool wasClicked  // since the mouse has come
    readonly property bool hasKeyboard: view.activeFocus && Boolean(entry.isCurrent)

    width: ListView.view.width
    height: 32
    enabled: index >= 0  // a row that is gone stays in sight until the next frame
    hoverEnabled: true
    preventStealing: true
    Accessible.role: Accessible.Row
    Accessible.name: view.columnList.map(function(column, i) {
        return column.visible ? column.textOf(entry.cells[i], entry.cells) : ""
    }).filter(Boolean).join(", ")
    Accessible.description: !view.rows.tree || !entry.hasChildren ? ""
                          : entry.isExpanded ? qsTr("expanded") : qsTr("collapsed")
    Accessible.selected: entry.isSelected
    Accessible.focused: hasKeyboard
    onHasKeyboardChanged: if (hasKeyboard) TWSpeech.follow(line)
    // The list keeps items for rows to come. Nobody is to hear of them.
    ListView.onPooled: visible = false
    ListView.onReused: visible = true
    onPressed: {
        view.forceActiveFocus(Qt.MouseFocusReason)
        wasSelectedAlone = entry.isSelected && view.rows.selectedCount === 1
        view.picked(index, mouse.modifiers)
    }
    onClicked: {
        wasClicked = true
        if (wasSelectedAlone) view.pickedAgain(index, mouse.modifiers)
    }
    onExited: wasClicked = false
    // The first click may have been for a button, and opened this list. Fingers leave with each tap.
    onDoubleClicked: if (wasClicked || mouse.source !== Qt.MouseEventNotSynthesized) view.opened(entry.sourceIndex)

    Rectangle {
        anchors { fill: parent; leftMargin: 4; rightMargin: 4; topMargin: 1; bottomMargin: 1 }
        radius: 4
        color: line.entry.isSelected ? line.view.theme.selected
             : line.containsMouse ? line.view.theme.hover : "transparent"
        border { width: line.view.visualFocus && line.entry.isCurrent ? 2 : 0; color: line.view.theme.accent }
    }
    Row {
        Repeater {
            model: line.view.columns.length
            DataCell {
                row: line
                column: line.view.columns[index]
                width: line.view.columnWidths[index] || 0
                value: line.entry.cells[index]
                isFirst: index === line.view.firstColumn
            }
        }
    }
}
