import QtQuick 2.15
import twcomponents 2.0

Item {
    id: control

    property string text
    property int state: TWProgressIndicatorItemState.Next

    implicitWidth: visible ? label.implicitWidth + 32 : 0
    implicitHeight: 40
    Accessible.role: Accessible.StaticText
    Accessible.name: text

    TWText {
        id: label
        anchors.centerIn: parent
        text: control.text
        color: control.state === TWProgressIndicatorItemState.Current ? ThemeState.currentTheme.accent
                                                                      : ThemeState.currentTheme.muted
    }
}
