import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Asks for the password of a key container.
QuestionWindow {
    id: dialog

    property string keyStorageName
    property alias tryCount: password.tryCount
    property bool storePassRowVisible: true
    readonly property bool storePassword: storePassRowVisible && store.checked
    readonly property alias passwordValue: password.text

    signal accepted()
    signal rejected()

    headerText: qsTr("Key container password")
    firstButtonEnabled: passwordValue
    onFirstButtonClicked: accepted()
    onSecondButtonClicked: rejected()
    onClosed: {
        password.text = ""
        store.checked = false
        tryCount = 5
    }

    customContentItem: ColumnLayout {
        spacing: 8

        TWText {
            Layout.fillWidth: true
            Layout.bottomMargin: 8
            textFormat: Text.StyledText
            wrapMode: Text.WrapAtWordBoundaryOrAnywhere
            text: qsTr("Enter password for key container")
                  + " <b>" + qsTr("\"%1\"").arg(TWMarkup.escape(dialog.keyStorageName)) + "</b>"
        }
        FormRow {
            text: qsTr("Password")
            PasswordField {
                id: password
            }
        }
        TWCheckBox {
            id: store
            Layout.leftMargin: parent.width - 250
            visible: dialog.storePassRowVisible
            text: qsTr("Save password")
        }
    }
}
