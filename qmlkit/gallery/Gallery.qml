import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// Every control of the kit in each of its states. What a page can open stands in its list "dialogs".
T.ApplicationWindow {
    id: gallery

    readonly property var pages: ["Buttons", "Fields", "Choices", "Bars", "Table", "Tree", "Dialogs"]
    property alias page: bar.currentIndex
    property alias pageItem: loader.item

    property bool dark: false
    property bool russian: false
    onDarkChanged: ThemeState.currentTheme = dark ? ThemeState.darkSardenaTheme : ThemeState.lightSardenaTheme

    onRussianChanged: Qt.callLater(program.speak, russian ? "ru_RU" : "en_US")

    // A text of the pages in the language that is shown.
    function say(english, inRussian) { return russian ? inRussian : english }

    width: 1280
    height: 720
    visible: true
    title: "twcomponents"
    color: ThemeState.currentTheme.defaultWindowColor

    Rectangle {
        id: top
        width: parent.width
        height: 48
        color: ThemeState.currentTheme.popupBgColor

        TWToolBar {
            anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
            TWSegmentBar {
                id: bar
                Layout.fillHeight: true
                TWSegmentTitle { text: gallery.say("Buttons", "Кнопки") }
                TWSegmentTitle { text: gallery.say("Fields", "Поля") }
                TWSegmentTitle { text: gallery.say("Choices", "Выбор") }
                TWSegmentTitle { text: gallery.say("Bars", "Панели") }
                TWSegmentTitle { text: gallery.say("Table", "Таблица") }
                TWSegmentTitle { text: gallery.say("Tree", "Дерево") }
                TWSegmentTitle { text: gallery.say("Dialogs", "Диалоги") }
            }
            Item { Layout.fillWidth: true }
            TWButton {
                type: TWButtonType.Inline
                text: gallery.russian ? "English" : "Русский"
                onClicked: gallery.russian = !gallery.russian
            }
            TWThemeSwitch {
                checked: gallery.dark
                onToggled: gallery.dark = checked
            }
        }
    }
    Loader {
        id: loader
        anchors { fill: parent; topMargin: top.height + 16; margins: 16 }
        source: "pages/" + gallery.pages[bar.currentIndex] + ".qml"
    }
}
