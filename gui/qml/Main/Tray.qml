import QtQuick 2.15
import twcomponents 2.0
import Enums 1.0
import QmlExecutor 1.0
import "../Dialogs"
import "../Pages"
import "../Parts"

// The tray's picture and first entry follow the tunnel; its menu works without the window.
Item {
    property bool hasToldHowToReturn: false
    readonly property bool hasTunnel: [Enums.STATE_RECONNECTING, Enums.STATE_CONNECTED].includes(Executor.connectionState)
    readonly property bool canDisconnect: [Enums.STATE_CONNECTING, Enums.STATE_RECONNECTING, Enums.STATE_CONNECTED]
                                            .includes(Executor.connectionState)

    function showState(state) {
        var connection = " " + qsTr("\"%1\"").arg(Executor.currentConnection)
        turning.running = [Enums.STATE_CONNECTING, Enums.STATE_DISCONNECTING, Enums.STATE_RECONNECTING].includes(state)
        switch (state) {
        case Enums.STATE_FREE:
        case Enums.STATE_FAILED:
            systemTray.updateDefaultActionText(defaultProfileText())
            break
        case Enums.STATE_CONNECTING:
        case Enums.STATE_RECONNECTING:
            systemTray.updateDefaultActionText(qsTr("Connecting") + connection)
            break
        case Enums.STATE_CONNECTED:
            systemTray.updateDefaultActionText(qsTr("Disconnect") + connection)
            break
        case Enums.STATE_DISCONNECTING:
            systemTray.updateDefaultActionText(qsTr("Disconnecting") + connection)
        }
        if (state === Enums.STATE_CONNECTED || state === Enums.STATE_FAILED) msgIButton.hide()
    }

    // Empty, without profiles, hides the entry.
    function defaultProfileText() {
        if (!profilesModel.rowCount()) return ""
        return qsTr("Connect ") + qsTr("\"%1\"").arg(profilesModel.defaultProfile || profilesModel.getProfileName(0))
    }
    function updateDefaultProfile() {
        if (Executor.connectionState === Enums.STATE_FREE) systemTray.updateDefaultActionText(defaultProfileText())
    }

    function quit() {
        var asks = Executor.confirmConnectionReset
                && (Executor.autoDisconnect && canDisconnect || Executor.getActiveTlsSessionCnt() > 0)
        if (!asks) return mainWindow.quitApplication()
        mainWindow.activateAppWindow()
        quitDialog.open()
    }

    // Once in a run. Whoever doesn't see a window may think that the program has ended, and some desktops show
    // neither a tray nor minimized windows, and 60 letters of a message.
    function tellHowToReturn() {
        if (hasToldHowToReturn) return
        hasToldHowToReturn = true
        notifications.notify("", qsTr("The client keeps running. Start it again to see its window."),
                             notifications.information)
    }
    function sayGoodbye() {
        notifications.notify("", qsTr("The connection to %1 stays open.").arg(Executor.currentConnection),
                             notifications.information)
        goodbye.start()
    }

    function disconnect() {
        if (Executor.confirmConnectionReset) disconnectProfileConfirmation.open()
        else Executor.disconnectLink()
    }

    Timer {
        id: goodbye
        interval: 300  // until the desktop has the message
        onTriggered: Executor.quitApplication(false)
    }
    Timer {
        id: turning

        property int frame: 0

        interval: 250
        repeat: true
        triggeredOnStart: true
        onRunningChanged: frame = 0
        onTriggered: {
            var number = String(frame % 18 + 1).padStart(2, "0")
            systemTray.updateTrayIcon(":/images/tray/velt-in-progress-" + number + ".png")
            ++frame
        }
    }

    Connections {
        target: Executor
        function onConnectStateChanged(state) {
            showState(state)
            Executor.updateSystemTrayIcon()
            profilesPage.updateConnectBtnEnabledStatus()
        }
        function onConnectBlock() {
            profilesPage.updateConnectBtnEnabledStatus()
            systemTray.disableConnectionsMenu()
        }
        function onConnectUnblock() {
            profilesPage.updateConnectBtnEnabledStatus()
            systemTray.enableConnectionsMenu()
        }
    }
    Connections {
        target: profilesModel
        function onDefaultProfileChanged() { updateDefaultProfile() }
        function onProfilesChanged() {
            updateDefaultProfile()
            systemTray.updateConnections(profilesModel)
        }
    }
    Connections {
        target: systemTray

        function onSignalShow() { mainWindow.activateAppWindow() }
        function onSignalSettings() {
            mainWindow.activateAppWindow()
            settingsPanel.open()
        }
        function onSignalGoToLink(link) { Executor.openLink(link) }
        function onSignalConnect(profileIndex) { profilesPage.connect(profileIndex, ProfilesPage.IterateServers) }
        function onSignalTrayDoubleClicked() {
            if (canDisconnect) disconnectProfileConfirmation.open()
            else if (profilesModel.defaultProfileIndex < 0)
                notifications.notify(qsTr("Connecting"), qsTr("Default profile not selected"), notifications.information)
            else profilesPage.connect(profilesModel.defaultProfileIndex, ProfilesPage.IterateServers)
        }
        function onSignalDefaultConnect() {
            if (canDisconnect) disconnect()
            else if (Executor.connectionState === Enums.STATE_DISCONNECTING)
                notifications.notify(qsTr("Disconnecting"), qsTr("Wait for connection with server to be finalized"),
                                     notifications.information)
            else profilesPage.connect(Math.max(0, profilesModel.defaultProfileIndex), ProfilesPage.IterateServers)
        }
        function onSignalBreakTlsConnections() {
            if (Executor.confirmConnectionReset) breakTlsDialog.open()
            else Executor.breaklAllTLSConnections()
        }
        function onSignalQuit() { quit() }
    }

    OnDemand {
        id: breakTlsDialog

        WindowDialog {
            header: qsTr("Confirmation")
            text: qsTr("Break all TLS connections?")
            onAcceptButtonClicked: Executor.breaklAllTLSConnections()
        }
    }
    OnDemand {
        id: quitDialog

        TWPopup {
            headerText: qsTr("Application exit")
            contentText: qsTr("Break all connections and quit application?")
            footerType: TWPopupFooterType.TwoButton
            firstButtonText: qsTr("Yes")
            secondButtonText: qsTr("No")
            onFirstButtonClicked: mainWindow.quitApplication()
            onSecondButtonClicked: close()
        }
    }
}
