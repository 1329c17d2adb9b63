import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.TabButton {
    id: control

    property string toolTipText

    implicitWidth: implicitContentWidth + 32
    implicitHeight: 40
    hoverEnabled: true
    Accessible.name: text

    contentItem: TWText {
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        text: control.text
        color: control.checked ? ThemeState.currentTheme.accent : ThemeState.currentTheme.muted
    }
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: 3
        visible: control.checked
        color: ThemeState.currentTheme.accent
    }
}
