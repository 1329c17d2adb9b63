import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import QtQuick.Window 2.15

// Shows what may be higher than its place. It scrolls to whatever gets the focus.
Flickable {
    id: control

    property real padding: 0  // around what it scrolls to
    readonly property alias bar: mark
    readonly property Item focused: Window.activeFocusItem
    readonly property int typingPosition: focused instanceof TextInput ? focused.cursorPosition : 0

    clip: contentHeight > height
    boundsBehavior: Flickable.StopAtBounds
    interactive: !focused || !focused.popup || !focused.popup.visible  // an open list stays at its box
    T.ScrollBar.vertical: ScrollMark { id: mark }

    function follow() {
        for (var item = focused; item && item !== contentItem;) item = item.parent
        if (!item || height <= 0) return
        // What was clicked stays under the pointer for a second click, but whoever types wants to see it.
        if (focused.focusReason === Qt.MouseFocusReason && !(focused instanceof TextInput)) return
        var shown = focused instanceof TextInput ? focused.parent : focused  // with the field's message
        var top = shown.mapToItem(contentItem, 0, 0).y - padding
        var bottom = top + shown.height + 2 * padding
        contentY = Math.max(0, Math.min(Math.max(contentY, bottom - height), top))
    }
    onFocusedChanged: follow()
    onTypingPositionChanged: follow()  // somebody may have scrolled away
    onHeightChanged: follow()  // dialogs get theirs after the focus
}
