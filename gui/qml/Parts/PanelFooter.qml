import QtQuick 2.15
import twcomponents 2.0

// The two buttons at the end of a panel.
Rectangle {
    id: footer

    property alias firstButton: first
    property alias secondButton: second
    property real buttonWidth: first.visible && second.visible ? width / 2 : width - 8

    signal accepted()
    signal rejected()

    // Return presses the first button wherever the panel makes no other use of it.
    function answer(event) { if (first.visible && first.enabled && !event.isAutoRepeat) accepted() }
    Component.onCompleted: {
        parent.Keys.returnPressed.connect(answer)
        parent.Keys.enterPressed.connect(answer)
    }

    anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
    height: ThemeState.currentTheme.popupFooterHeight
    color: ThemeState.currentTheme.defaultModalShadowColor

    // Large buttons keep 12 pixels away from their own edges, panels 16.
    Row {
        x: 4
        spacing: -8

        TWButton {
            id: first
            width: footer.buttonWidth
            size: SizeTypes.Large
            type: TWButtonType.Accent
            onClicked: footer.accepted()
        }
        TWButton {
            id: second
            width: footer.buttonWidth
            size: SizeTypes.Large
            text: qsTr("Cancel")
            onClicked: footer.rejected()
        }
    }
}
