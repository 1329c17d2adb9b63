import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.ProgressBar {
    id: control

    property int type: TWProgressBarType.Percent
    property string text

    implicitWidth: 200
    implicitHeight: 16
    Accessible.name: text

    background: Rectangle {
        radius: 3
        color: ThemeState.currentTheme.hover
    }
    contentItem: Item {
        Rectangle {
            width: parent.width * control.position
            height: parent.height
            radius: 3
            color: ThemeState.currentTheme.accent
        }
        TWText {
            anchors.centerIn: parent
            type: TWTextType.Small
            text: Math.round(control.position * 100) + " %"
        }
    }
}
