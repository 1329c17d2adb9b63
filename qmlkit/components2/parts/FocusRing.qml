import QtQuick 2.15
import twcomponents 2.0

// Shows where the keyboard is, around the item it stands in.
Rectangle {
    anchors { fill: parent; margins: -3 }
    radius: 9
    color: "transparent"
    border { width: 2; color: ThemeState.currentTheme.accent }
}
