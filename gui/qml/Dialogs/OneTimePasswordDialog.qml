import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0

// Asks for the one-time code of two-factor authentication, for a minute.
QuestionWindow {
    id: dialog

    readonly property alias passwordValue: code.text

    signal accepted()
    signal rejected()

    headerText: qsTr("Two-factor authentification")
    firstButtonText: qsTr("Send")
    firstButtonEnabled: /^[A-Za-z0-9`":;',.<>?/\\{}[\]~!@#$%^&*_+=()-]{6,64}$/.test(passwordValue)
    onFirstButtonClicked: accepted()
    onSecondButtonClicked: rejected()
    onClosed: code.text = ""

    customContentItem: ColumnLayout {
        spacing: 8

        TWText {
            Layout.fillWidth: true
            wrapMode: Text.Wrap
            text: qsTr("Enter one time code for two-factor authentication")
        }
        TWTextField {
            id: code
            Layout.fillWidth: true
            echoMode: TextInput.Password
            placeholderText: qsTr("Authentification code")
        }
    }
    Timer {
        interval: 60000
        running: dialog.visible
        onTriggered: Executor.onOneTimePasswordTimeout()
    }
}
