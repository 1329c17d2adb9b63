import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.ProgressBar {
    id: control

    property int type: TWProgressBarType.Percent
    property string text

    readonly property string percentage: Math.round(position * 100) + " %"

    implicitWidth: 200
    implicitHeight: 20
    Accessible.role: Accessible.ProgressBar
    Accessible.name: text ? text + ", " + percentage : percentage

    contentItem: Item {
        Rectangle {
            anchors { left: parent.left; right: percent.left; rightMargin: 12; verticalCenter: parent.verticalCenter }
            height: 8
            radius: 4
            color: ThemeState.currentTheme.line

            Rectangle {
                width: Math.max(height, parent.width * control.position)
                height: parent.height
                radius: 4
                visible: control.position > 0
                color: ThemeState.currentTheme.accent
            }
        }
        Label {
            id: percent
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            width: 44
            horizontalAlignment: Text.AlignRight
            text: control.percentage
        }
    }
}
