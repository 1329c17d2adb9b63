import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.Switch {
    id: control

    property string toolTipText

    enum Type { LightDarkSwitch }
    property int type: TWThemeSwitch.LightDarkSwitch

    implicitWidth: indicator.width + (text ? implicitContentWidth + 8 : 0)
    implicitHeight: Math.max(indicator.height, implicitContentHeight)
    hoverEnabled: true
    Accessible.name: text || toolTipText

    indicator: Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: 28
        height: 16
        radius: 8
        color: control.checked ? ThemeState.currentTheme.accent : ThemeState.currentTheme.surface
        border.color: ThemeState.currentTheme.fieldBorder
    }
    contentItem: TWText {
        leftPadding: control.indicator.width + 8
        text: control.text
    }
}
