import QtQuick 2.15
import twcomponents 2.0

// The main thing that a small program does, beside the program's picture.
Rectangle {
    property alias title: heading.text
    property alias text: description.text
    property alias picture: picture.source
    default property alias controls: column.data

    implicitHeight: column.height + 32
    radius: 12
    color: ThemeState.currentTheme.popupBgColor
    border.color: ThemeState.currentTheme.line

    Column {
        id: column
        anchors { left: parent.left; right: picture.left; top: parent.top; margins: 16 }
        spacing: 12

        TWText {
            id: heading
            type: TWTextType.Heading
        }
        TWText {
            id: description
            width: parent.width
            wrapMode: Text.Wrap
            color: ThemeState.currentTheme.muted
        }
    }
    Image {
        id: picture
        anchors { right: parent.right; top: parent.top; margins: 16 }
        width: 70
        height: 70
        sourceSize: Qt.size(140, 140)
    }
}
