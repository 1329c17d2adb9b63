import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../Parts"

// Asks for a password or PIN, or, with the row for its confirmation, for a new password.
TWPopup {
    id: dialog

    property alias passwordValue: password.text
    property alias passwordItem: password
    property string passwordType: qsTr("Password")
    property string prompt
    property int promptFormat: Text.PlainText
    property bool passwordOwnerVisible: true
    property string passwordOwnerType
    property string passwordOwner
    property bool confirmationVisible: true
    property bool storePassRowVisible: true
    property alias storePassword: store.checked
    property alias passwordErrorMessage: password.failure
    property alias tryCount: password.tryCount

    readonly property int minimumLength: 6
    readonly property int maximumSize: 65  // in bytes; no connection could use a key under a longer one
    readonly property string specialCharacters: "\":;',.<>?/\\{}[]~!@#$%^&*-_+=|№()"
    readonly property bool ready: passwordValue && (!confirmationVisible
                                                    || confirmation.text === passwordValue && !weakness(passwordValue))

    signal accepted()
    signal rejected()

    // The first rule that a new password breaks, or nothing.
    function weakness(password) {
        var characters = Array.from(password)
        function isSpecial(character) { return specialCharacters.includes(character) }
        if (characters.length < minimumLength) return qsTr("At least %1 characters").arg(minimumLength)
        var foreign = characters.find(function(character) { return !/[A-Za-z0-9]/.test(character) && !isSpecial(character) })
        if (foreign === " ") return qsTr("No spaces")
        if (foreign) return qsTr("Not allowed: %1").arg(foreign)
        var size = unescape(encodeURIComponent(password)).length  // "№" takes three
        if (size > maximumSize) return qsTr("At most %1 characters").arg(Math.floor(maximumSize * characters.length / size))
        var missing = !/[A-Z]/.test(password) ? qsTr("uppercase Latin letter")
                    : !/[a-z]/.test(password) ? qsTr("lowercase Latin letter")
                    : !/[0-9]/.test(password) ? qsTr("digit")
                    : !characters.some(isSpecial) ? qsTr("special character") : ""
        return missing && qsTr("Still missing: %1").arg(missing)
    }

    width: 470
    contentType: TWPopupContentType.Custom
    footerType: TWPopupFooterType.TwoButton
    firstButtonEnabled: ready
    onFirstButtonClicked: accepted()
    onSecondButtonClicked: rejected()
    onClosed: {
        passwordErrorMessage = passwordValue = confirmation.text = prompt = ""
        store.checked = false
        tryCount = 5
        rules.close()
    }

    customContentItem: ColumnLayout {
        spacing: 8

        TWText {
            Layout.fillWidth: true
            Layout.bottomMargin: 8
            visible: dialog.prompt
            wrapMode: Text.Wrap
            textFormat: dialog.promptFormat
            text: dialog.prompt
        }
        FormRow {
            visible: dialog.passwordOwnerVisible
            text: dialog.passwordOwnerType
            TWText {
                topPadding: 6
                width: 250
                elide: Text.ElideRight
                text: dialog.passwordOwner
            }
        }
        FormRow {
            text: dialog.passwordType
            PasswordField {
                id: password
                isWeak: dialog.confirmationVisible && !activeFocus && text !== "" && weakness(text) !== ""
                infoMessage: weakness(text) || weakness("")  // always there, so that nothing moves
                infoMessageVisible: dialog.confirmationVisible
            }
        }
        FormRow {
            visible: dialog.confirmationVisible
            text: qsTr("Confirm password")
            TWTextField {
                id: confirmation
                echoMode: TextInput.Password
                isError: !dialog.passwordValue.startsWith(text)
            }
        }
        TWButton {
            Layout.leftMargin: parent.width - 250
            visible: dialog.confirmationVisible
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Password requirements")
            onClicked: rules.open()

            T.Popup {
                id: rules
                y: parent.height
                implicitWidth: implicitContentWidth + 2 * padding
                implicitHeight: implicitContentHeight + 2 * padding
                focus: true  // so that Escape closes this, and not the question
                margins: 8
                padding: 12
                background: Rectangle {
                    radius: 6
                    color: dialog.currentTheme.defaultWindowColor
                    border.color: dialog.currentTheme.contMenuBgBorderColor
                }
                contentItem: TWText {
                    focus: true
                    size: SizeTypes.XSmall
                    text: qsTr("Password must contain characters from the following categories:")
                          + "\n- %1 [A-Z]\n".arg(qsTr("uppercase Latin letter"))
                          + "- %1 [a-z]\n".arg(qsTr("lowercase Latin letter"))
                          + "- %1 [0-9]\n".arg(qsTr("digit"))
                          + "- " + qsTr("special character from the list") + " "
                          + Array.from(dialog.specialCharacters).join(" ")
                }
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
