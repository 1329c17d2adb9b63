import "../Dialogs"

// Asks for the PIN of a token.
CustomPasswordDialog {
    signal pinEntered(string pin)

    headerText: qsTr("Enter PIN to get access to key storage")
    passwordType: qsTr("PIN")
    passwordOwnerVisible: false
    confirmationVisible: false
    storePassRowVisible: false
    firstButtonText: qsTr("Continue")
    onAccepted: {
        pinEntered(passwordValue)
        close()
    }
    onRejected: close()
}
