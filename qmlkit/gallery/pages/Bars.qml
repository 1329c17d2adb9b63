import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

Column {
    id: page

    spacing: 24

    TWTabBar {
        width: 758
        tabFillWidth: true
        tabMinimumWidth: 140
        spacing: 2
        TWTabButton { text: gallery.say("Common", "Общие") }
        TWTabButton { text: gallery.say("Certificates", "Сертификаты") }
        TWTabButton { text: "TLS" }
        TWTabButton { text: "VPN" }
        TWTabButton { text: gallery.say("Proxy", "Прокси") }
        TWTabButton { text: gallery.say("Configuration", "Конфигурация") }
    }
    TWProgressIndicatorBar {
        id: steps
        width: parent.width
        currentIndex: 2
        Repeater {
            model: page.stepNames
            TWProgressIndicatorItem {
                text: modelData
                state: index === steps.currentIndex ? TWProgressIndicatorItemState.Current
                     : index < steps.currentIndex ? TWProgressIndicatorItemState.Done : TWProgressIndicatorItemState.Next
            }
        }
    }
    TWProgressIndicatorBar {
        width: 760
        TWProgressIndicatorItem { text: page.stepNames[0]; state: TWProgressIndicatorItemState.Done }
        TWProgressIndicatorItem { text: page.stepNames[1]; state: TWProgressIndicatorItemState.Current }
        TWProgressIndicatorItem { text: page.stepNames[2]; visible: false }
        TWProgressIndicatorItem { text: page.stepNames[3] }
        TWProgressIndicatorItem { text: page.stepNames[4] }
    }
    Row {
        spacing: 32
        TWProgressBar { width: 300; text: gallery.say("Entropy", "Энтропия") }
        TWProgressBar { width: 300; text: gallery.say("Entropy", "Энтропия"); value: 0.45 }
        TWProgressBar { width: 300; text: gallery.say("Entropy", "Энтропия"); to: 40; value: 40 }
    }
    Rectangle {
        width: 400
        height: list.height + 2
        color: ThemeState.currentTheme.popupBgColor
        border.color: ThemeState.currentTheme.contMenuBgBorderColor
        Column {
            id: list
            x: 1
            y: 1
            width: parent.width - 2
            Repeater {
                model: 3
                TWListViewTextDelegate {
                    text: gallery.say("Ivan Ivanov (until 01.02.2031)", "Иван Иванов (до 01.02.2031)")
                    additionalText: gallery.say("Issued to: Test CA", "Кем выдан: Тестовый УЦ")
                    contentType: TWListViewDelegateContentType.AdditionalText
                    highlighted: index === 1
                }
            }
        }
    }

    readonly property var stepNames: gallery.russian
        ? ["Криптопровайдер", "Параметры сертификата", "Параметры ключа", "Файл запроса и ключевой контейнер", "Проверка данных"]
        : ["Cryptographic provider", "Certificate parameters", "Key parameters", "Request file and key container", "Data validation"]
}
