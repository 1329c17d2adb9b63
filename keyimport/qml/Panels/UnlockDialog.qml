import QtQml 2.15
import "../Dialogs"

// Asks for the PIN of a token until it opens. Nothing that was chosen before gets lost meanwhile.
PinDialog {
    property int storage  // its row; -1 when that may be another storage now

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
        var problem = storagesModel.unlock(storage, passwordValue)
        if (storage < 0) return
        if (problem) {
            passwordErrorMessage = problem
            tryCount = -1  // only the token knows how many are left
            passwordValue = ""
            return passwordItem.forceActiveFocus()
        }
        close()
        unlocked()
    }

    Connections {
        target: storagesModel
        function onModelReset() {
            storage = -1
            close()
        }
    }
}
