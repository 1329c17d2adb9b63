import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../parts"

// Lays out its children in a row.
Item {
    id: control

    default property alias content: row.data
    property alias spacing: row.spacing
    property bool bottomBorder: false

    implicitWidth: row.implicitWidth
    implicitHeight: Math.max(32, row.implicitHeight)
    Accessible.role: Accessible.ToolBar

    // Buttons that are disabled hear nothing of the mouse: the bar shows their tips.
    MouseArea {
        id: pointer
        anchors.fill: parent
        acceptedButtons: Qt.NoButton
        hoverEnabled: true
    }
    Tip {
        readonly property Item button: pointer.containsMouse ? row.childAt(pointer.mouseX, pointer.mouseY) : null

        parent: button || control
        wanted: button && !button.enabled
        text: button && button.toolTipText || ""
    }
    RowLayout {
        id: row
        anchors.fill: parent
        spacing: 8
    }
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: 1
        visible: control.bottomBorder
        color: ThemeState.currentTheme.line
    }
}
