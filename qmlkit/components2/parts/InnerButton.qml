import QtQuick 2.15
import twcomponents 2.0

// A button within a field. The keyboard has keys of its own for what it does.
TWButton {
    height: parent.height
    type: TWButtonType.Inline
    contentType: TWButtonContentType.IconOnly
    focusPolicy: Qt.NoFocus
    backgroundItem.visible: false
    iconItem { width: 14; height: 14; color: hovered && enabled ? theme.text : theme.muted }
    Accessible.ignored: true
}
