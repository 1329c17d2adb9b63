import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0

// A password that may be stored already. Bullets stand for it, of about its length: no password may have
// them. The first edit removes them all and keeps the rest. What has characters that no password may have
// changes nothing, and the field says so until it is empty: nobody sees what is missing.
TWTextField {
    id: field

    property bool isEdited: false
    property string before

    function stand(password) {
        text = before = password ? "\u2022".repeat(password.length + 3) : ""
        isEdited = infoMessageVisible = false
    }
    function forget() { stand("") }

    echoMode: TextInput.Password
    isError: !activeFocus && text && text.trim().length < Executor.ProfilePasswordMinLength
    errorMessage: qsTr("Password must be no less then %1 characters long").arg(Executor.ProfilePasswordMinLength)
    infoMessage: qsTr("Only Latin letters, digits and signs, no spaces")
    onClearButtonPressed: {
        before = ""
        isEdited = true
        infoMessageVisible = false
    }
    onTextEdited: {
        var typed = text.replace(/\u2022/g, "")
        var cursor = textFieldItem.cursorPosition
        if (typed && Executor.validateProfilePassword(typed) === Executor.Invalid) {
            cursor -= text.length - before.length
            infoMessageVisible = true
        } else {
            before = typed
            isEdited = true
            if (!typed) infoMessageVisible = false
        }
        text = before
        textFieldItem.cursorPosition = Math.min(cursor, text.length)
    }
}
