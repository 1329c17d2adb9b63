import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import QtQuick.Window 2.15
import twcomponents 2.0
import "../parts"

// A column that may be higher than its place. It scrolls to whatever gets the focus; where there is
// only text, arrow keys scroll.
Flickable {
    id: control

    default property alias items: column.data
    property alias spacing: column.spacing
    property real padding: 16
    property bool textOnly: false
    property bool filled: false  // items with Layout.fillHeight get the room that is left

    readonly property Item focused: Window.activeFocusItem

    implicitWidth: column.implicitWidth + 2 * padding
    implicitHeight: contentHeight
    clip: contentHeight > height
    boundsBehavior: Flickable.StopAtBounds
    interactive: !focused || !focused.popup || !focused.popup.visible  // an open list stays at its box
    activeFocusOnTab: textOnly && clip
    Keys.onUpPressed: mark.decrease()
    Keys.onDownPressed: mark.increase()
    T.ScrollBar.vertical: ScrollMark { id: mark }

    onFocusedChanged: {
        for (var item = focused; item && item !== column;) item = item.parent
        if (!item) return
        // What was clicked stays under the pointer for a second click, but whoever types wants to see it.
        if (focused.focusReason === Qt.MouseFocusReason && !(focused instanceof TextInput)) return
        var shown = focused instanceof TextInput ? focused.parent : focused  // with the field's message
        var top = shown.mapToItem(contentItem, 0, 0).y - padding
        var bottom = top + shown.height + 2 * padding
        contentY = Math.max(0, Math.min(Math.max(contentY, bottom - height), top))
    }

    ColumnLayout {
        id: column
        x: control.padding
        y: control.padding
        width: control.width - 2 * control.padding
        spacing: 16
        // Not bound: where texts wrap, the layout finds its height only as somebody reads it, and tells of that at once.
        onImplicitHeightChanged: control.contentHeight = implicitHeight + 2 * control.padding
    }
    Binding {
        target: column
        property: "height"
        value: Math.max(control.contentHeight, control.height) - 2 * control.padding
        when: control.filled
        delayed: true  // a new height can change the implicit one
    }
    FocusRing {
        parent: control
        anchors.margins: 2
        visible: control.activeFocus
    }
}
