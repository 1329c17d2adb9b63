import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

// Between a light and a dark half; its text is its tip.
T.Switch {
    id: control

    enum Type { LightDarkSwitch }

    property int type: TWThemeSwitch.LightDarkSwitch
    property string toolTipText: text || qsTr("Change theme")

    readonly property SardenaTheme theme: ThemeState.currentTheme

    implicitWidth: 56
    implicitHeight: 32
    hoverEnabled: true
    Accessible.name: toolTipText

    indicator: Rectangle {
        y: 2
        width: 56
        height: 28
        radius: 14
        color: control.theme.hover
        border.color: control.hovered ? control.theme.fieldBorder : control.theme.line

        Rectangle {
            x: 2 + control.visualPosition * 28
            y: 2
            width: 24
            height: 24
            radius: 12
            color: control.theme.surface
            border.color: control.theme.fieldBorder

            Behavior on x {
                NumberAnimation { duration: 100 }
            }
        }
        Repeater {
            model: ["display_light", "display_dark"]
            TWIcon {
                x: 6 + index * 28
                y: 6
                name: modelData
                color: control.checked == index ? control.theme.text : control.theme.muted
            }
        }
        FocusRing {
            radius: 17
            visible: control.visualFocus
        }
    }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
