import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0

// A password that may be stored already. Bullets stand for it, of about its length: no password may have
// them. The first edit removes them all and keeps the rest. Characters that no password may have can't be
// typed.
TWTextField {
    id: field

    property bool isEdited: false
    property string before

    function stand(password) {
        text = before = password ? "\u2022".repeat(password.length + 3) : ""
        isEdited = false
    }
    function forget() { stand("") }

    echoMode: TextInput.Password
    isError: !activeFocus && text && text.trim().length < Executor.ProfilePasswordMinLength
    errorMessage: qsTr("Password must be no less then %1 characters long").arg(Executor.ProfilePasswordMinLength)
    onClearButtonPressed: {
        before = ""
        isEdited = true
    }
    onTextEdited: {
        var typed = text.replace(/\u2022/g, "")
        var allowed = !typed || Executor.validateProfilePassword(typed) !== Executor.Invalid
        var cursor = textFieldItem.cursorPosition
        if (!allowed) cursor -= text.length - before.length
        text = before = allowed ? typed : isEdited ? before : ""
        textFieldItem.cursorPosition = Math.min(cursor, text.length)
        isEdited = true
    }
}
