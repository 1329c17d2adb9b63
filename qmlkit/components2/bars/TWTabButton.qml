import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.TabButton {
    id: control

    property string toolTipText

    readonly property SardenaTheme theme: ThemeState.currentTheme

    implicitWidth: Math.max(implicitContentWidth + 32, T.TabBar.tabBar ? T.TabBar.tabBar.tabMinimumWidth : 0)
    width: T.TabBar.tabBar && T.TabBar.tabBar.tabFillWidth ? undefined : implicitWidth
    implicitHeight: 40
    hoverEnabled: true
    focusPolicy: checked ? Qt.StrongFocus : Qt.ClickFocus
    Accessible.name: text

    contentItem: Label {
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        elide: Text.ElideRight
        font.weight: Font.DemiBold
        text: control.text
        color: !control.enabled ? control.theme.disabled : control.checked ? control.theme.accent
             : control.hovered ? control.theme.text : control.theme.muted
    }
    background: Item {
        Rectangle {
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
            height: control.checked ? 3 : 2
            radius: 1
            visible: control.checked || control.hovered
            color: control.checked ? control.theme.accent : control.theme.fieldBorder
        }
        FocusRing {
            anchors { margins: 2; bottomMargin: 5 }  // above the line
            visible: control.visualFocus
        }
    }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
