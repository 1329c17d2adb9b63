import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The scroll bar of lists.
T.ScrollBar {
    id: control

    implicitWidth: 10
    padding: 2
    minimumSize: 0.1
    visible: size < 1
    contentItem: Rectangle {
        implicitWidth: 6
        radius: 3
        color: control.pressed || control.hovered ? ThemeState.currentTheme.muted : ThemeState.currentTheme.fieldBorder
        opacity: control.active || control.hovered ? 1 : 0.6
    }
}
