import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Asks for the name and password of an administrator.
QuestionWindow {
    id: dialog

    property string prompt: qsTr("Please enter administrator credentials")
    property alias passwordOwnerValue: name.text
    property alias passwordValue: password.text
    property string passwordErrorMessage
    property alias passwordOwnerItem: name
    property alias passwordItem: password

    signal accepted()
    signal rejected()

    headerText: qsTr("Administrator password")
    firstButtonText: qsTr("Continue")
    firstButtonEnabled: passwordOwnerValue
    startItem: passwordOwnerValue ? passwordItem : passwordOwnerItem
    onFirstButtonClicked: accepted()
    onSecondButtonClicked: rejected()
    onClosed: passwordValue = ""

    customContentItem: ColumnLayout {
        spacing: 8

        TWText {
            Layout.fillWidth: true
            Layout.bottomMargin: 8
            visible: text
            wrapMode: Text.Wrap
            text: dialog.prompt
        }
        FormRow {
            text: qsTr("Username")
            TWTextField { id: name }
        }
        FormRow {
            text: qsTr("Password")
            TWTextField {
                id: password
                echoMode: TextInput.Password
                isError: dialog.passwordErrorMessage
                errorMessage: dialog.passwordErrorMessage
            }
        }
    }
}
