import QtQuick 2.15

// Lies over the window while something modal is open.
Rectangle {
    color: "#73080D16"

    Behavior on opacity {
        NumberAnimation { duration: 100 }
    }
}
