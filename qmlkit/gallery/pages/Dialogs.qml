import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

Flow {
    spacing: 16

    readonly property var dialogs: [question, message, password, about, panel, fullPanel]

    TWButton { text: gallery.say("Question", "Вопрос"); onClicked: question.open() }
    TWButton { text: gallery.say("Message", "Сообщение"); onClicked: message.open() }
    TWButton { text: gallery.say("Password", "Пароль"); onClicked: password.open() }
    TWButton { text: gallery.say("About program", "О программе"); onClicked: about.open() }
    TWButton { text: gallery.say("Panel", "Панель"); onClicked: panel.open() }
    TWButton { text: gallery.say("Full panel", "Полная панель"); onClicked: panel.openToFull() }

    TWPopup {
        id: question
        headerText: gallery.say("Deleting profile", "Удаление профиля")
        contentText: gallery.say("Are you sure you want to delete the selected profile?",
                                 "Вы уверены, что хотите удалить выбранный профиль?")
        footerType: TWPopupFooterType.TwoButton
        firstButtonText: gallery.say("Delete", "Удалить")
        focusSecondButton: true
        onFirstButtonClicked: close()
        onSecondButtonClicked: close()
    }
    TWPopup {
        id: message
        headerText: gallery.say("Information", "Информация")
        contentText: gallery.say("The certificate request has been successfully created. ",
                                 "Запрос на сертификат успешно создан. ").repeat(40)
        firstButtonType: TWButtonType.Regular
        onFirstButtonClicked: close()
    }
    TWPopup {
        id: password
        headerText: gallery.say("Key container password", "Пароль ключевого контейнера")
        contentType: TWPopupContentType.Custom
        footerType: TWPopupFooterType.TwoButton
        firstButtonEnabled: field.text
        onFirstButtonClicked: close()
        onSecondButtonClicked: close()
        onClosed: field.text = ""

        customContentItem: GridLayout {
            columns: 2
            columnSpacing: 16
            TWText { Layout.alignment: Qt.AlignTop; topPadding: 6; text: gallery.say("Password", "Пароль") }
            TWTextField {
                id: field
                Layout.fillWidth: true
                echoMode: TextInput.Password
                isError: true
                errorMessage: gallery.say("Wrong password. Attempts left: 4", "Неверный пароль. Осталось попыток: 4")
                Accessible.name: gallery.say("Password", "Пароль")
            }
            Item { width: 1; height: 1 }
            TWCheckBox { text: gallery.say("Save password", "Сохранить пароль") }
        }
    }
    TWAbout {
        id: about
        productNameText: "Client"
        versionText: "4.0.0-5969 (KC1)"
        siteText: "2031 <a href='https://example.ru'>example.ru</a>"
        feedbackTextItem.text: "<a href='mail'>support@example.ru</a>"
    }
    TWPanel {
        id: panel
        panelTitle: gallery.say("Edit profile", "Изменение профиля")
        Rectangle {
            id: footer
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
            height: 64
            color: ThemeState.currentTheme.defaultModalShadowColor
            Row {
                TWButton {
                    width: 275; size: SizeTypes.Large; type: TWButtonType.Accent
                    text: gallery.say("Save", "Сохранить")
                }
                TWButton {
                    width: 275; size: SizeTypes.Large; text: gallery.say("Cancel", "Отмена")
                    onClicked: panel.close()
                }
            }
        }
        TWScrollArea {
            anchors { fill: parent; bottomMargin: footer.height }
            Repeater {
                model: (gallery.russian ? ["Имя", "Логин", "Пароль"] : ["Name", "Login", "Password"])
                       .concat(["1", "2", "3", "4", "5", "6", "7", "8", "9", "10"])
                RowLayout {
                    TWText { Layout.fillWidth: true; type: TWTextType.Small; text: modelData }
                    TWTextField { Layout.preferredWidth: 330; Accessible.name: modelData }
                }
            }
        }
    }
    readonly property QtObject fullPanel: QtObject {
        function open() { panel.openToFull() }
        function close() { panel.close() }
    }
}
