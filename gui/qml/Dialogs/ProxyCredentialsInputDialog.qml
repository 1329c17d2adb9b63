import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../Parts"

// Asks for the login to the proxy that leads to the TLS gateways.
QuestionWindow {
    id: dialog

    property bool setDomainCredential: true
    readonly property alias domainValue: domain.text
    readonly property alias loginValue: login.text
    readonly property alias passwordValue: password.text
    readonly property alias storeCredentials: store.checked

    headerText: qsTr("External proxy credentials")
    firstButtonEnabled: (!setDomainCredential || domainValue) && loginValue && passwordValue
    onClosed: domain.text = login.text = password.text = ""

    customContentItem: ColumnLayout {
        spacing: 8

        TWText {
            Layout.fillWidth: true
            Layout.bottomMargin: 8
            wrapMode: Text.Wrap
            text: qsTr("Enter external proxy creditentials")
        }
        FormRow {
            visible: dialog.setDomainCredential
            text: qsTr("Domain")
            TWTextField { id: domain; isError: !text }
        }
        FormRow {
            text: qsTr("Login")
            TWTextField { id: login; isError: !text }
        }
        FormRow {
            text: qsTr("Password")
            TWTextField {
                id: password
                isError: !text
                echoMode: TextInput.Password
            }
        }
        TWCheckBox {
            id: store
            Layout.leftMargin: parent.width - 250
            text: qsTr("Cache credentials")
        }
    }
}
