import "../Dialogs"

// Asks for the PIN of a token until it opens. Nothing that was chosen before gets lost meanwhile.
PinDialog {
    id: dialog

    property int storage

    signal unlocked()

    function ask(row) {
        storage = row
        passwordOwner = storagesModel.get(row).printable_name
        open()
    }

    headerText: qsTr("Enter PIN to get access to key storage")
    passwordOwnerVisible: true
    passwordOwnerType: qsTr("Key storage")
    onAccepted: {
        passwordErrorMessage = storagesModel.unlock(storage, passwordValue)
        if (passwordErrorMessage) {
            tryCount = -1  // only the token knows how many are left
            passwordValue = ""
            return
        }
        close()
        unlocked()
    }
}
