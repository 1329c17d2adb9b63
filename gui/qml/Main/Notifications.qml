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

    Connections {
        target: Executor

        function onConnectMessageChanged(message, messageType) {
            switch (messageType) {
            case Executor.REPLY_SUCCESS_TYPE:
            case Executor.REPLY_INFO_TYPE:
                return notify(qsTr("Information"), message, information)
            case Executor.REPLY_WARNING_TYPE:
                return notify(qsTr("Warning"), message, warning)
            case Executor.REPLY_ERROR_TYPE:
                return notify(qsTr("Error"), message, warning)
            case Executor.REPLY_CONNECTION_INFO_TYPE:
                if (Executor.connectionState !== Enums.STATE_CONNECTING)
                    notify(qsTr("Connecting state"), message, information)
                return
            case Executor.REPLY_ADD_CRL_SUCCESS:
            case Executor.REPLY_DELETE_CRL_SUCCESS:
            case Executor.REPLY_UPDATE_CRLS_SUCCESS:
                return notify(qsTr("CRL"), message, plain)
            case Executor.REPLY_ADD_CRL_ERROR:
            case Executor.REPLY_DELETE_CRL_ERROR:
            case Executor.REPLY_UPDATE_CRLS_FAILURE:
                return notify(qsTr("CRL"), message, warning)
            case Executor.REPLY_NEED_USER_ACT_TYPE:
            case Executor.REPLY_NEED_AS_CERT_ACT_TYPE:
            case Executor.REPLY_NEED_KEYPASS_UPD_ACT_TYPE:
            case Executor.REPLY_INCORRECT_KEYPASS_ACT_TYPE:
            case Executor.REPLY_INCORRECT_USERPASS_ACT_TYPE:
                questions.confirm(message)
            }
        }
        function onConnectAddressChanged(address) {
            notify(qsTr("Connecting"), qsTr("Connecting to") + " " + address, warning)
        }
        function onShowIButtonRequest(text) { msgIButton.tell(text) }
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
        function onShowIButtonRequest(text) { msgIButton.tell(text) }
        function onCloseIButtonRequest() { msgIButton.hide() }
    }
}
