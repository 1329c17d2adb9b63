import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.CheckBox {
    id: control

    property string toolTipText

    readonly property SardenaTheme theme: ThemeState.currentTheme
    readonly property bool marked: checkState !== Qt.Unchecked

    implicitWidth: text ? implicitContentWidth : indicator.width
    implicitHeight: Math.max(24, implicitContentHeight)
    hoverEnabled: true
    Accessible.name: text || toolTipText

    indicator: Rectangle {
        y: Math.round((control.height - height) / 2)
        width: 18
        height: 18
        radius: 4
        color: !control.enabled ? (control.marked ? control.theme.line : "transparent")
             : control.marked ? (control.hovered ? control.theme.accentHover : control.theme.accent)
             : control.hovered ? control.theme.hover : control.theme.surface
        border.width: control.marked ? 0 : 1
        border.color: control.enabled ? control.theme.fieldBorder : control.theme.line

        TWIcon {
            anchors.centerIn: parent
            width: 14
            height: 14
            visible: control.marked
            name: control.checkState === Qt.PartiallyChecked ? "base_partly" : "base_check"
            color: control.enabled ? control.theme.textOnAccent : control.theme.muted
        }
        FocusRing {
            radius: 7
            visible: control.visualFocus
        }
    }
    contentItem: ChoiceLabel { control: control }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
