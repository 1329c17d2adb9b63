import QtQuick 2.15
import twcomponents 2.0

// Lies over the window while something modal is open.
Rectangle {
    color: ThemeState.currentTheme.shade

    Behavior on opacity {
        NumberAnimation { duration: 100 }
    }
}
