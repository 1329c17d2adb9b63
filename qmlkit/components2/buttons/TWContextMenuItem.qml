import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.MenuItem {
    id: control

    enum ContentType { NoAdditional, Icon }

    property int contentType: TWContextMenuItem.NoAdditional
    property alias iconItem: icon

    implicitWidth: parent ? parent.width : 0
    implicitHeight: 32
    Accessible.name: text

    contentItem: Row {
        spacing: 8
        leftPadding: 8
        TWIcon {
            id: icon
            anchors.verticalCenter: parent.verticalCenter
            visible: control.contentType === TWContextMenuItem.Icon
        }
        TWText {
            anchors.verticalCenter: parent.verticalCenter
            text: control.text
        }
    }
    background: Rectangle {
        radius: 4
        color: control.highlighted ? ThemeState.currentTheme.hover : "transparent"
    }
}
