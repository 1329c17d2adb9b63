// The least that opens a tunnel: one button for the default profile.
import QtQuick 2.15
import QtQuick.Window 2.15
import Enums 1.0
import QmlExecutor 1.0

Window {
    id: window

    readonly property bool free: Executor.connectionState === Enums.STATE_FREE

    width: 400
    height: 300
    visible: true
    title: Executor.applicationTitle()
    onClosing: Executor.quitApplication(Executor.autoDisconnect)
    Component.onCompleted: Executor.onApplicationInitialized()

    Connections {
        target: systemTray
        function onSignalShow() {
            window.title = "In front";
        }
    }

    Rectangle {
        anchors.fill: parent
        color: button.pressed ? "silver" : "white"

        Text {
            anchors.centerIn: parent
            text: window.free ? "Connect" : "Disconnect"
        }
        MouseArea {
            id: button
            anchors.fill: parent
            onClicked: {
                if (window.free) Executor.connectWithDefaultProfile();
                else Executor.disconnectLink();
            }
        }
    }
}
