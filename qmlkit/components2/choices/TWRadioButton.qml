import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

// One of those that share its parent.
T.RadioButton {
    id: control

    property string toolTipText

    readonly property SardenaTheme theme: ThemeState.currentTheme

    implicitWidth: text ? implicitContentWidth : indicator.width
    implicitHeight: Math.max(24, implicitContentHeight)
    hoverEnabled: true
    Accessible.name: text || toolTipText

    indicator: Rectangle {
        y: Math.round((control.height - height) / 2)
        width: 18
        height: 18
        radius: 9
        color: control.enabled ? (control.hovered ? control.theme.hover : control.theme.surface) : "transparent"
        border.width: control.checked ? 5 : 1
        border.color: control.checked ? (control.enabled ? control.theme.accent : control.theme.muted)
                    : control.enabled ? control.theme.fieldBorder : control.theme.line

        FocusRing {
            radius: 12
            visible: control.visualFocus
        }
    }
    contentItem: ChoiceLabel { control: control }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
