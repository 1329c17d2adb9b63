import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import Enums 1.0
import QmlExecutor 1.0

// Tells on every page whether a tunnel stands. One that is still being made can be given up here; where
// that takes longer, the last step tells why. Why there is none stands here until the next attempt, or until
// somebody has read it.
Rectangle {
    id: sign

    property string step
    property string failure
    property string explanation
    property int lastState: state

    readonly property alias cancelButton: cancel

    readonly property int state: Executor.connectionState
    readonly property bool isConnected: state === Enums.STATE_CONNECTED
    readonly property bool isLost: state === Enums.STATE_RECONNECTING
    readonly property bool isOff: state === Enums.STATE_FREE || state === Enums.STATE_FAILED
    readonly property bool hasFailed: isOff && failure
    readonly property bool isBusy: state === Enums.STATE_CONNECTING || state === Enums.STATE_DISCONNECTING
    readonly property bool canCancel: state === Enums.STATE_CONNECTING || isLost
    readonly property bool isSlow: canCancel && patience.isOver && step
    readonly property string tip: [  // what has no room here, and what to do about a failure
        summary.truncated && summary.text !== explanation ? summary.text : "",
        explanation || (summary.truncated && isSlow ? step : "")].filter(Boolean).join("\n")
    readonly property color ink: isConnected ? ThemeState.currentTheme.textOnAccent
                               : hasFailed ? ThemeState.currentTheme.error
                               : isLost ? ThemeState.currentTheme.warning : ThemeState.currentTheme.text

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
    function fail(reason, details) {
        failure = reason
        explanation = details
    }

    Connections {
        target: Executor
        function onConnectMessageChanged(message, messageType) {
            if (messageType === Executor.REPLY_CONNECTION_INFO_TYPE || messageType === Executor.REPLY_WARNING_TYPE)
                step = message
        }
        function onConnectionFailed(reason, details) { fail(details && (reason || step || details), details) }
        function onConnectStateChanged(state) {
            var wasUp = lastState === Enums.STATE_CONNECTED || lastState === Enums.STATE_RECONNECTING
            lastState = state
            if (state === Enums.STATE_FREE && wasUp && !failure) fail(step || qsTr("The connection has ended"), step)
            if (state !== Enums.STATE_CONNECTING && state !== Enums.STATE_CONNECTED) return
            fail("", "")
            step = ""
        }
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
    color: isConnected ? ThemeState.currentTheme.good
         : hasFailed || isLost ? Qt.rgba(ink.r, ink.g, ink.b, 0.12) : ThemeState.currentTheme.hover

    TWIcon {  // shows nothing but the tip
        anchors.fill: parent
        toolTipText: sign.tip
    }
    RowLayout {
        id: row
        anchors { fill: parent; leftMargin: 12; rightMargin: 12 }
        spacing: 8

        TWIcon {
            id: picture
            Layout.preferredWidth: 20
            Layout.preferredHeight: 20
            source: "qrc:/icons/icons_2.0/24x24/" + (sign.isBusy ? "base-actions/base-actions_refresh.svg"
                                                    : sign.hasFailed || sign.isLost ? "status/status_alert.svg"
                                                    : "base/base_shield.svg")
            color: sign.isOff && !sign.hasFailed ? ThemeState.currentTheme.muted : sign.ink

            RotationAnimation on rotation {
                running: sign.isBusy
                loops: Animation.Infinite
                from: 0
                to: 360
                duration: 1500
                onRunningChanged: if (!running) picture.rotation = 0
            }
        }
        TWText {
            id: summary
            Layout.fillWidth: true
            Layout.minimumWidth: Math.min(implicitWidth, row.width / 3)  // the step gives way first
            elide: Text.ElideRight
            font.weight: Font.DemiBold
            color: sign.ink
            text: sign.hasFailed ? sign.failure : sign.tell(sign.state)
            toolTipText: ""
            Accessible.role: Accessible.Notification
            // Elsewhere, the desktop's messages tell of it.
            onTextChanged: if (mainWindow.active) Qt.callLater(TWSpeech.announce, summary)
        }
        TWText {
            Layout.fillWidth: true
            visible: sign.isSlow && !mainWindow.isNarrow
            elide: Text.ElideRight
            color: ThemeState.currentTheme.muted
            text: sign.step
        }
        TWButton {
            id: cancel
            visible: sign.canCancel
            type: TWButtonType.LinkAccent
            contentType: mainWindow.isNarrow ? TWButtonContentType.IconOnly : TWButtonContentType.TextOnly
            iconItem.name: "base-actions_close"
            text: qsTr("Cancel")
            onClicked: Executor.disconnectLink()
        }
        TWTButton {
            Layout.preferredWidth: 24
            Layout.preferredHeight: 24
            Layout.rightMargin: -6
            visible: sign.hasFailed
            text: qsTr("Close")
            toolTipText: visualFocus && sign.tip || text  // keys can't hover over the sign
            iconItem { name: "base-actions_close"; color: sign.ink }
            onClicked: sign.fail("", "")
        }
    }
}
