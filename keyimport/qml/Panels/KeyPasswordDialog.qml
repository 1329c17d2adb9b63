import QtQuick 2.15
import twcomponents 2.0
import "../Dialogs"

// Asks for the password of a key container. Closing it in any other way refuses.
CustomPasswordDialog {
    id: dialog

    property bool isAnswered: false

    signal refused()

    function ask(keyName, triesLeft) {
        mainWindow.ask(dialog, { tryCount: triesLeft, prompt: qsTr("Enter password for key container")
                                                              + " <b>" + qsTr("\"%1\"").arg(TWMarkup.escape(keyName)) + "</b>" })
    }

    headerText: qsTr("Enter key container password")
    promptFormat: Text.StyledText
    passwordOwnerVisible: false
    confirmationVisible: false
    storePassRowVisible: false
    firstButtonText: qsTr("Continue")
    onAccepted: {
        isAnswered = true
        close()
    }
    onRejected: close()
    onClosed: {
        if (!isAnswered) refused()
        isAnswered = false
    }
}
