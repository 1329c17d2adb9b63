// The least that opens a tunnel: one button for the default profile. The right mouse button quits.
import QtQuick 2.15
import QtQuick.Window 2.15
import Enums 1.0
import QmlExecutor 1.0

Window {
    id: window

    readonly property bool free: Executor.connectionState === Enums.STATE_FREE
    property string action: free ? "Connect" : "Disconnect"

    width: 400
    height: 300
    visible: !Executor.minimizeOnStart
    title: Executor.applicationTitle() + ": " + action
    onClosing: Executor.quitApplication(true)
    Component.onCompleted: Executor.onApplicationInitialized()

    Connections {
        target: systemTray
        function onSignalShow() {
            window.action = "in front";
        }
    }

    Rectangle {
        anchors.fill: parent
        color: button.pressed ? "silver" : "white"

        Text {
            anchors.centerIn: parent
            text: window.action
        }
        MouseArea {
            id: button
            anchors.fill: parent
            acceptedButtons: Qt.LeftButton | Qt.RightButton
            onClicked: {
                if (mouse.button === Qt.RightButton) window.close();
                else if (window.free) Executor.connectWithDefaultProfile();
                else Executor.disconnectLink();
            }
        }
    }
}
