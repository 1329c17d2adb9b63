import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

Item {
    readonly property var dialogs: [comboBox.comboBoxItem.popup]

    GridLayout {
        columns: 3
        columnSpacing: 32
        rowSpacing: 16

        TWTextField {
            Layout.preferredWidth: 360; content: TWTextFieldContent.TextFieldIcon
            textFieldIconItem.name: "base_search"
            placeholderText: gallery.say("What do you want to find?", "Что вы хотите найти?")
        }
        TWTextField {
            Layout.preferredWidth: 360; text: gallery.say("Branch 17", "Филиал 17"); Accessible.name: "Name"
        }
        TWTextField {
            Layout.preferredWidth: 360; text: gallery.say("Disabled", "Недоступно"); enabled: false
            Accessible.name: "Name"
        }

        TWTextField {
            Layout.preferredWidth: 360; Layout.alignment: Qt.AlignTop; text: "80"; isError: true
            errorMessage: gallery.say("Port number 80 is not allowed", "Номер порта 80 не разрешён")
            content: TWTextFieldContent.CounterButton; Accessible.name: "Port"
        }
        TWTextField {
            Layout.preferredWidth: 360; Layout.alignment: Qt.AlignTop; text: "443"; infoMessageVisible: true
            infoMessage: gallery.say("Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443",
                                     "Значение в диапазоне от 1024 до 65535 (кроме 6432, 15432 и 18080) или 443")
            content: TWTextFieldContent.CounterButton; Accessible.name: "Port"
        }
        TWTextField {
            Layout.preferredWidth: 100; Layout.alignment: Qt.AlignTop; text: "30"
            content: TWTextFieldContent.CounterButton; counterType: TWTextFieldCounterType.Compact
            Accessible.name: "Days"
        }

        TWTextField {
            Layout.preferredWidth: 360; text: "secret"; echoMode: TextInput.Password
            Accessible.name: "Password"
        }
        TWTextField {
            Layout.preferredWidth: 360; textFieldItem.readOnly: true
            text: gallery.say("USB disk/key 1", "USB-диск/ключ 1"); content: TWTextFieldContent.ActionButton
            actionButton.iconItem.name: "base_key"
            Accessible.name: gallery.say("Key container", "Ключевой контейнер")
        }
        TWTextField {
            Layout.preferredWidth: 360; textFieldItem.readOnly: true; content: TWTextFieldContent.ActionButton
            actionButton.iconItem.name: "base_key"; actionButton.enabled: false
            Accessible.name: gallery.say("Key container", "Ключевой контейнер")
        }

        TWComboBox {
            id: comboBox; Layout.alignment: Qt.AlignTop; Layout.preferredWidth: 360; Accessible.name: "Protocol"
            model: ["TLS v1.0", "TLS v1.2", "TLS v1.0, v1.2"]; currentIndex: 1
        }
        TWComboBox {
            Layout.alignment: Qt.AlignTop; Layout.preferredWidth: 360; currentIndex: -1; model: [{ name: "A" }]
            textRole: "name"; placeholderText: gallery.say("Choose a certificate", "Выберите сертификат")
            infoMessageVisible: true; infoMessage: gallery.say("Only those with a key", "Только с ключом")
        }
        TWComboBox {
            Layout.alignment: Qt.AlignTop; Layout.preferredWidth: 360; model: ["GOST R 34.10-2012 256 bit"]
            enabled: false; Accessible.name: "Algorithm"
        }
    }
}
