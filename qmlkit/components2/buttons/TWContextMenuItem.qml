import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.MenuItem {
    id: control

    enum ContentType { NoAdditional, Icon }

    property int contentType: TWContextMenuItem.NoAdditional
    property string toolTipText
    property alias iconItem: icon

    implicitWidth: ListView.view ? ListView.view.width : implicitContentWidth + leftPadding + rightPadding
    implicitHeight: 32
    leftPadding: 8
    rightPadding: 8
    hoverEnabled: true
    Accessible.name: text

    contentItem: Row {
        spacing: 8
        TWIcon {
            id: icon
            anchors.verticalCenter: parent.verticalCenter
            visible: control.contentType === TWContextMenuItem.Icon
        }
        Label {
            anchors.verticalCenter: parent.verticalCenter
            width: control.availableWidth - x
            elide: Text.ElideRight
            text: control.text
            color: enabled ? ThemeState.currentTheme.text : ThemeState.currentTheme.disabled
        }
    }
    background: Rectangle {
        radius: 4
        color: control.highlighted ? ThemeState.currentTheme.hover : "transparent"

        FocusRing {
            anchors.margins: 0
            radius: 4
            visible: control.visualFocus
        }
    }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
