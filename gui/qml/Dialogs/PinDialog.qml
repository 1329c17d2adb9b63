// Asks for the PIN of a token. Whoever opened it closes it when the PIN is accepted.
CustomPasswordDialog {
    headerText: qsTr("Enter PIN")
    passwordType: qsTr("PIN")
    passwordOwnerVisible: false
    confirmationVisible: false
    storePassRowVisible: false
    firstButtonText: qsTr("Continue")
    onRejected: close()
}
