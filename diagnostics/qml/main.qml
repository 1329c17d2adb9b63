import QtQuick 2.15
import QtQuick.Window 2.15

// The window is to come.
Window {
    visible: true
    title: qsTr("Diagnostics data collection – Kavrel Velt Client")
}
