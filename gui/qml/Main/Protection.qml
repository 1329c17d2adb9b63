import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import Enums 1.0
import QmlExecutor 1.0

// Tells on every page whether a tunnel stands. One that is still being made can be given up here; where
// that takes longer, the last step tells why.
Rectangle {
    id: sign

    property string step

    readonly property int state: Executor.connectionState
    readonly property bool isConnected: state === Enums.STATE_CONNECTED
    readonly property bool isOff: state === Enums.STATE_FREE || state === Enums.STATE_FAILED
    readonly property bool canCancel: state === Enums.STATE_CONNECTING || state === Enums.STATE_RECONNECTING
    readonly property color ink: isConnected ? ThemeState.currentTheme.textOnAccent : ThemeState.currentTheme.text

    function tell(state) {
        // The name changes with the state, and doesn't tell by itself.
        var name = Executor.currentConnection
        switch (state) {
        case Enums.STATE_CONNECTING: return qsTr("Connecting to %1").arg(name)
        case Enums.STATE_CONNECTED: return qsTr("Connected to %1").arg(name)
        case Enums.STATE_DISCONNECTING: return qsTr("Disconnecting from %1").arg(name)
        case Enums.STATE_RECONNECTING: return qsTr("Reconnecting to %1").arg(name)
        }
        return qsTr("Not connected")
    }

    Connections {
        target: Executor
        function onConnectMessageChanged(message, messageType) {
            if (messageType === Executor.REPLY_CONNECTION_INFO_TYPE) step = message
        }
        function onConnectStateChanged() { step = "" }
    }
    Timer {
        id: patience
        interval: 1500
        running: sign.canCancel
        onRunningChanged: if (running) isOver = false
        onTriggered: isOver = true

        property bool isOver: false
    }

    implicitWidth: row.implicitWidth + 24
    implicitHeight: 32
    radius: 16
    color: isConnected ? ThemeState.currentTheme.good : ThemeState.currentTheme.hover

    RowLayout {
        id: row
        anchors { fill: parent; leftMargin: 12; rightMargin: 12 }
        spacing: 8

        TWIcon {
            Layout.preferredWidth: 20
            Layout.preferredHeight: 20
            source: "qrc:/icons/icons_2.0/24x24/base/base_shield.svg"
            color: sign.isOff ? ThemeState.currentTheme.muted : sign.ink
        }
        TWText {
            Layout.fillWidth: true
            elide: Text.ElideRight
            font.weight: Font.DemiBold
            color: sign.ink
            text: sign.tell(sign.state)
        }
        TWText {
            Layout.fillWidth: true
            visible: sign.canCancel && patience.isOver && sign.step
            elide: Text.ElideRight
            color: ThemeState.currentTheme.muted
            text: sign.step
        }
        TWButton {
            visible: sign.canCancel
            type: TWButtonType.LinkAccent
            text: qsTr("Cancel")
            onClicked: Executor.disconnectLink()
        }
    }
}
