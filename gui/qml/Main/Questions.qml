import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Dialogs"
import "../Parts"

// What the controller asks the user, and the way back of the answers. Refusals have a way of their own
// only where somebody has to hear more than that the question is over.
Item {
    Connections {
        target: Executor

        function onGetPassword(title, prompt, hide_value, empty_forbiden, default_value) {
            mainWindow.ask(stringDialog, null, { label: title, headerText: prompt, hidden: hide_value,
                                                 required: empty_forbiden, value: default_value })
        }
        function onGetPasswordCustom(title, prompt, empty_forbiden, password_type, password_owner, remaining_tries_count) {
            mainWindow.ask(passwordDialog, null, {
                headerText: title, passwordOwnerVisible: true, passwordOwnerType: password_type,
                passwordOwner: password_owner, confirmationVisible: false, tryCount: remaining_tries_count,
                storePassRowVisible: Executor.getShowSaveLabel(),
                passwordErrorMessage: qsTr("Wrong login or password. Attempts left:") + " " + remaining_tries_count })
        }
        function onGetNewPassword(prompt, password_type, password_owner) {
            var owner = password_owner ? "\n" + qsTr("Key container \"%1\"").arg(password_owner) : ""
            mainWindow.ask(passwordDialog, null, {
                headerText: password_type || prompt, prompt: (password_type ? prompt : "") + owner, passwordOwnerVisible: false,
                confirmationVisible: true, storePassRowVisible: Executor.getShowSaveLabel() })
        }
        function onGetCertificatePassword(title, prompt, empty_forbiden, password_type, key_container_name, remaining_tries_count) {
            mainWindow.ask(keyPasswordDialog, null, {
                headerText: title, tryCount: remaining_tries_count, keyStorageName: key_container_name,
                storePassRowVisible: Executor.getShowSaveLabel() })
        }
        function onGetPin(storage, wasWrong) {
            mainWindow.ask(pinDialog, null, {
                passwordOwner: storage, passwordErrorMessage: wasWrong ? qsTr("Wrong PIN, or the token is locked") : "",
                tryCount: wasWrong ? -1 : 5,  // only the token knows how many are left
                storePassword: wasWrong && Executor.storePin })
        }
        function onGetOneTimePassword() { mainWindow.ask(oneTimePasswordDialog, Executor.reject2Fa) }
        function onOneTimePasswordTimeout() { Executor.rejectPasswordDialog() }
        function onGetAdminCreds(status) {
            var mayBeThis = status === Executor.Success && Executor.userIsAdmin(Executor.username)
            mainWindow.ask(administratorDialog, null, {
                passwordErrorMessage: status === Executor.WrongCredentials ? qsTr("Wrong username or password")
                                    : status === Executor.UserNotAdmin ? qsTr("User not administrator") : "",
                passwordOwnerValue: status !== Executor.Success ? administratorDialog.load().passwordOwnerValue
                                  : mayBeThis ? Executor.username : "" })
        }
        function onAskProxyCredentials(isDomainNeeded) {
            mainWindow.ask(proxyDialog, null, { setDomainCredential: isDomainNeeded })
        }
        function onShowYesNoDlg(question, isSeparateWindow) {
            if (isSeparateWindow) mainWindow.ask(yesNoWindow, null, { msgText: question })
            else mainWindow.ask(yesNoDialog, null, { contentText: question })
        }
        function onGetKeyStorageInfo() { mainWindow.ask(storagesPanel) }
        function onGetRootCertInfo() { Executor.userAction() }
        function onGetTlsUserCertInfo(resourceName) {
            if (mainWindow.initialized) mainWindow.ask(userCertDialog, null, { resource: resourceName })
            else Executor.tlsUserCertInfoReady(-1)
        }
        function onAskUserToAcceptConfigUpdate() {
            if (mainWindow.initialized) mainWindow.ask(configUpdateDialog)
            else Executor.rejectTLSServerConfigUpdate()
        }
        function onFoundUnboundUserCertificate(certCommonName) {
            mainWindow.ask(certImportDialog, null, { commonName: certCommonName })
        }
        function onShowMessage(msgBoxTitle, message) {
            mainWindow.ask(msgBox, Executor.userAction, { headerText: msgBoxTitle, contentText: message })
        }
    }

    // The service's questions about a connection, see Notifications.
    function confirm(question, isRisky) {
        mainWindow.ask(confirmation, null, { contentText: question, isRisky: isRisky })
    }

    OnDemand {
        id: confirmation

        TWPopup {
            id: dialog

            property bool isRisky  // a server that is trusted by accident sees everything

            width: 550
            headerText: qsTr("Confirmation")
            contentType: TWPopupContentType.Custom
            footerType: TWPopupFooterType.TwoButton
            focusSecondButton: isRisky
            firstButtonText: qsTr("Yes")
            secondButtonText: qsTr("No")
            onFirstButtonClicked: {
                Executor.acceptConnection()
                Executor.userAction()
            }
            onSecondButtonClicked: Executor.userAction()

            // No layout: that would find out too late how high a long name of an authority gets.
            customContentItem: Item {
                implicitHeight: Math.max(32, question.height)

                TWIcon {
                    width: 32
                    height: 32
                    visible: dialog.isRisky
                    source: "qrc:/icons/icons_2.0/24x24/status/status_alert.svg"
                    color: ThemeState.currentTheme.warning
                }
                TWText {
                    id: question
                    x: dialog.isRisky ? 48 : 0
                    width: parent.width - x
                    wrapMode: Text.Wrap
                    text: dialog.contentText
                }
            }

            Timer {
                interval: Executor.userActTimeout * 1000
                running: dialog.visible
                onTriggered: dialog.close()
            }
        }
    }
    OnDemand {
        id: yesNoDialog

        TWPopup {
            headerText: qsTr("Attention")
            footerType: TWPopupFooterType.TwoButton
            firstButtonText: qsTr("Yes")
            secondButtonText: qsTr("No")
            onFirstButtonClicked: Executor.yesNoDlgResult = "yes"
            onSecondButtonClicked: Executor.yesNoDlgResult = "no"
        }
    }
    OnDemand {
        id: yesNoWindow

        ConfirmationWindow {
            headerText: qsTr("Attention")
        }
    }
    OnDemand {
        id: configUpdateDialog

        WindowDialog {
            header: qsTr("Resource configuration update")
            text: qsTr("Would you like to download resource configuration update?")
            onAcceptButtonClicked: Executor.acceptTLSServerConfigUpdate()
            onRejectButtonClicked: Executor.rejectTLSServerConfigUpdate()
        }
    }

    OnDemand {
        id: passwordDialog

        CustomPasswordDialog {
            onAccepted: {
                Executor.storePassword = storePassword
                Executor.setImportConfigPassword(passwordValue)
            }
            onRejected: Executor.rejectPasswordDialog()
        }
    }
    OnDemand {
        id: pinDialog

        CustomPasswordDialog {
            headerText: qsTr("Enter PIN")
            passwordType: qsTr("PIN")
            passwordOwnerType: qsTr("Key storage")
            confirmationVisible: false
            onAccepted: {
                Executor.storePin = storePassword
                Executor.setImportConfigPassword(passwordValue)
            }
            onRejected: Executor.rejectPasswordDialog()
        }
    }
    OnDemand {
        id: keyPasswordDialog

        CustomPasswordDialogTls {
            onAccepted: {
                Executor.storePassword = storePassword
                Executor.setImportConfigPassword(passwordValue)
            }
            onRejected: Executor.rejectPasswordDialog()
        }
    }
    OnDemand {
        id: oneTimePasswordDialog

        OneTimePasswordDialog {
            onAccepted: Executor.setOneTimePassword(passwordValue)
            onRejected: Executor.reject2Fa()
        }
    }
    OnDemand {
        id: administratorDialog

        AdminCredentialsInputDialog {
            onAccepted: Executor.setAdminCreds(passwordOwnerValue, passwordValue)
            onRejected: Executor.rejectAdminCreds()
        }
    }
    OnDemand {
        id: proxyDialog

        ProxyCredentialsInputDialog {
            onFirstButtonClicked: Executor.setProxyCredentialsData(domainValue, loginValue, passwordValue, storeCredentials)
            onSecondButtonClicked: close()
        }
    }
    OnDemand {
        id: stringDialog

        TWPopup {
            id: dialog

            property string label
            property bool hidden
            property bool required
            property alias value: field.text

            contentType: TWPopupContentType.Custom
            footerType: TWPopupFooterType.TwoButton
            firstButtonText: qsTr("Continue")
            firstButtonEnabled: value || !required
            onFirstButtonClicked: Executor.setImportConfigPassword(value)
            onSecondButtonClicked: Executor.rejectPasswordDialog()
            onClosed: value = ""

            customContentItem: FormRow {
                text: dialog.label
                TWTextField {
                    id: field
                    echoMode: dialog.hidden ? TextInput.Password : TextInput.Normal
                    infoMessage: qsTr("Field is required")
                    infoMessageVisible: dialog.required
                }
            }
        }
    }
}
