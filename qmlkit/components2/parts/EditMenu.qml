import QtQuick 2.15
import twcomponents 2.0

// What a right click in a field offers.
Loader {
    id: control

    property Item field

    function popup() {
        active = true
        item.popup()
    }

    active: false
    sourceComponent: TWContextMenu {
        readonly property bool canCopy: field.selectedText && field.echoMode === TextInput.Normal

        implicitWidth: 180
        TWContextMenuItem { text: qsTr("Cut"); enabled: canCopy && !field.readOnly; onClicked: field.cut() }
        TWContextMenuItem { text: qsTr("Copy"); enabled: canCopy; onClicked: field.copy() }
        TWContextMenuItem { text: qsTr("Paste"); enabled: field.canPaste; onClicked: TWClipboard.paste(field) }
        TWContextMenuItem { text: qsTr("Select all"); enabled: field.length; onClicked: field.selectAll() }
    }
}
