import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.Switch {
    id: control

    property int type: TWSwitchType.Regular
    property string toolTipText

    readonly property SardenaTheme theme: ThemeState.currentTheme

    implicitWidth: text ? implicitContentWidth : indicator.width
    implicitHeight: Math.max(24, implicitContentHeight)
    hoverEnabled: true
    Accessible.name: text || toolTipText

    indicator: Rectangle {
        y: Math.round((control.height - height) / 2)
        width: 2 * height - 4
        height: control.type === TWSwitchType.Small ? 18 : 22
        radius: height / 2
        color: !control.enabled ? control.theme.line
             : control.checked ? (control.hovered ? control.theme.accentHover : control.theme.accent)
             : control.hovered ? control.theme.muted : control.theme.fieldBorder

        Rectangle {
            x: 3 + control.visualPosition * (parent.width - width - 6)
            y: 3
            width: height
            height: parent.height - 6
            radius: height / 2
            color: !control.enabled ? control.theme.muted
                 : control.checked ? control.theme.textOnAccent : control.theme.surface

            Behavior on x {
                enabled: !control.down
                NumberAnimation { duration: 100 }
            }
        }
        FocusRing {
            radius: height / 2
            visible: control.visualFocus
        }
    }
    contentItem: ChoiceLabel { control: control }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
