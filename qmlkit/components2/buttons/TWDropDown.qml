import twcomponents 2.0

// A button that opens a menu below itself.
TWButton {
    id: control

    property TWContextMenu menu
    property real menuWidth: width

    opensMenu: true
    onClicked: if (menu) menu.open()
    onMenuChanged: if (menu) menu.parent = control
}
