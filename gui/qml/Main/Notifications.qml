import QtQuick 2.15
import Enums 1.0
import QmlExecutor 1.0

// What the controller and the models tell without asking: most of it in the tray.
Item {
    // Kinds of notifications, as the tray numbers them.
    readonly property int plain: 0
    readonly property int information: 1
    readonly property int warning: 2

    function notify(title, text, kind) { systemTray.showMessage(title, text, kind) }
    function notifyOfConnection(title, text, kind) { systemTray.showConnection(title, text, kind) }

    Connections {
        target: Executor

        function onConnectMessageChanged(message, messageType) {
            switch (messageType) {
            case Executor.REPLY_SUCCESS_TYPE:
            case Executor.REPLY_INFO_TYPE:
                return notifyOfConnection(qsTr("Information"), message, information)
            case Executor.REPLY_WARNING_TYPE:
                renewal.stop()  // it may be over
                return notifyOfConnection(qsTr("Warning"), message, warning)
            case Executor.REPLY_ERROR_TYPE:
                return notifyOfConnection(protection.failure !== message && protection.failure || qsTr("Error"), message,
                                          warning)
            case Executor.REPLY_CONNECTION_INFO_TYPE:
                if (Executor.connectionState === Enums.STATE_CONNECTING) return
                renewal.restart()
                return notifyOfConnection(protection.tell(Enums.STATE_RECONNECTING), message, information)
            case Executor.REPLY_UPDATE_CRLS_SUCCESS:
                start.isLoadingLists = false
                return notify(qsTr("CRL"), message, plain)
            case Executor.REPLY_ADD_CRL_SUCCESS:
            case Executor.REPLY_DELETE_CRL_SUCCESS:
                return notify(qsTr("CRL"), message, plain)
            case Executor.REPLY_ADD_CRL_ERROR:
            case Executor.REPLY_DELETE_CRL_ERROR:
                return notify(qsTr("CRL"), message, warning)
            case Executor.REPLY_UPDATE_CRLS_FAILURE:
                // A start without a network is nothing to worry about.
                if (!start.isLoadingLists) notify(qsTr("CRL"), message, warning)
                start.isLoadingLists = false
                return
            case Executor.REPLY_NEED_USER_ACT_TYPE:
            case Executor.REPLY_NEED_AS_CERT_ACT_TYPE:
                return questions.confirm(message, true)
            case Executor.REPLY_NEED_KEYPASS_UPD_ACT_TYPE:
            case Executor.REPLY_INCORRECT_KEYPASS_ACT_TYPE:
            case Executor.REPLY_INCORRECT_USERPASS_ACT_TYPE:
                questions.confirm(message, false)
            }
        }
        function onConnectAddressChanged(address) {
            notifyOfConnection(qsTr("Connecting"), qsTr("Connecting to") + " " + address, information)
        }
        // The last message says how it ended. Who ends it himself needs none. Of a tunnel that was there before
        // the program, the service tells nothing but its state.
        function onConnectStateChanged(state) {
            if (state === Enums.STATE_CONNECTED) notifyOfConnection("", protection.tell(state), information)
            else if (state === Enums.STATE_RECONNECTING && !protection.step)
                notifyOfConnection("", protection.tell(state), warning)
            else if (state === Enums.STATE_FREE) Qt.callLater(endConnection)
        }
        function onShowIButtonRequest(text) { msgIButton.load().tell(text) }
        function onCloseIButtonRequest() { msgIButton.hide() }
        function onCheckCrlChanged() {
            refresh()
            Executor.updateSystemTrayIcon()
        }
        function onColorThemeChanged(colorTheme) {
            if (colorTheme === Executor.DarkColorTheme) mainWindow.applyDarkTheme()
            else mainWindow.applyLightTheme()
        }
    }
    // The state is looked at once a second. Of a tunnel that is back before that, only steps are heard.
    Timer {
        id: renewal
        interval: 1500
        onTriggered: {
            if (!protection.isConnected) return
            protection.step = ""
            notifyOfConnection("", protection.tell(Enums.STATE_CONNECTED), information)
        }
    }
    function endConnection() {
        if (!protection.failure) systemTray.forgetConnection()
        else if (!protection.explanation) notifyOfConnection("", protection.failure, warning)
    }
    function refresh() {
        profilesModel.refresh()
        userCertsModel.refresh()
    }

    Connections {
        target: profilesModel
        function onShowMessage(messageTitle, message) { notify(messageTitle, message, information) }
        function onDefaultProfileChanged() { notify("", qsTr("Default profile changed"), information) }
        function onRenameProfile(oldName) { 
            mainWindow.tell(qsTr("Adding profile"), qsTr("Profile name is already in use"))
            profilesModel.setProfileName("")
        }
    }
    Connections {
        target: userCertsModel
        function onShowMessage(messageTitle, message) { mainWindow.tell(messageTitle, message) }
        function onCertificateSuccessfullyAdded() { cdpModel.updateCrls() }
    }
    Connections {
        target: cdpModel
        function onShowMessage(messageTitle, message) { mainWindow.tell(messageTitle, message) }
        function onCrlLoadingComplete() { if (Executor.checkCrl) refresh() }
    }
    Connections {
        target: storagesModel
        function onShowIButtonRequest(text) { msgIButton.load().tell(text) }
        function onCloseIButtonRequest() { msgIButton.hide() }
    }
}
