import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

Item {
    GridLayout {
        columns: 4
        columnSpacing: 48
        rowSpacing: 8

        TWCheckBox { text: gallery.say("At system start", "При запуске системы") }
        TWCheckBox {
            text: gallery.say("Minimize to system tray at startup", "Сворачивать в трей при запуске")
            checked: true
        }
        TWCheckBox {
            text: gallery.say("Some of them", "Некоторые"); tristate: true; checkState: Qt.PartiallyChecked
        }
        Row {
            spacing: 16
            TWCheckBox { text: gallery.say("Disabled", "Недоступно"); enabled: false }
            TWCheckBox { text: gallery.say("Disabled", "Недоступно"); enabled: false; checked: true }
        }

        TWRadioButton { text: "Base64"; checked: true }
        TWRadioButton { text: gallery.say("Binary data", "Двоичные данные") }
        TWRadioButton { text: gallery.say("Disabled", "Недоступно"); enabled: false }
        TWRadioButton {
            text: gallery.say("Disabled", "Недоступно"); enabled: false; checked: true; autoExclusive: false
        }

        TWSwitch { text: gallery.say("Use as default", "Использовать по умолчанию") }
        TWSwitch { text: gallery.say("Use as default", "Использовать по умолчанию"); checked: true }
        TWSwitch { text: gallery.say("Disabled", "Недоступно"); enabled: false }
        TWSwitch { text: gallery.say("Disabled", "Недоступно"); enabled: false; checked: true }

        TWSwitch { type: TWSwitchType.Small; toolTipText: gallery.say("Small", "Маленький") }
        TWSwitch { type: TWSwitchType.Small; toolTipText: gallery.say("Small", "Маленький"); checked: true }
        TWThemeSwitch {}
        TWThemeSwitch { checked: true }
    }
}
