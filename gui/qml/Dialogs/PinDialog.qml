import QtQml 2.15

// Asks for the PIN of a token until it opens. Nothing that was chosen before gets lost meanwhile.
CustomPasswordDialog {
    property int storage: -1  // its row, as long as somebody wants it

    signal unlocked(string pin)

    function ask(row) {
        storage = row
        passwordOwner = storagesModel.get(row).printable_name
        open()
    }

    headerText: qsTr("Enter PIN")
    passwordType: qsTr("PIN")
    passwordOwnerType: qsTr("Key storage")
    confirmationVisible: false
    storePassRowVisible: false
    firstButtonText: qsTr("Continue")
    onAccepted: {
        if (storage < 0) return
        var problem = storagesModel.tryPin(storage, passwordValue)
        if (storage < 0) return  // that took its time
        if (problem) {
            passwordErrorMessage = problem
            tryCount = -1  // only the token knows how many are left
            passwordValue = ""
            return passwordItem.forceActiveFocus()
        }
        unlocked(passwordValue)
        close()
    }
    onRejected: close()
    onAboutToHide: storage = -1

    Connections {
        target: storagesModel
        function onModelReset() {  // its row may be another one now, or gone
            if (storage < 0) return
            storage = storagesModel.rowCount() - 1
            while (storage >= 0 && storagesModel.get(storage).printable_name !== passwordOwner) --storage
            if (storage < 0) close()
        }
    }
}
