import QtQuick 2.15
import twcomponents 2.0

Column {
    readonly property var dialogs: [dropDown.menu]

    spacing: 16

    Repeater {
        model: [
            ["Accent", TWButtonType.Accent], ["Regular", TWButtonType.Regular], ["Simple", TWButtonType.Simple],
            ["Inline", TWButtonType.Inline], ["InlineAccent", TWButtonType.InlineAccent],
            ["LinkAccent", TWButtonType.LinkAccent]
        ]
        Row {
            readonly property var look: modelData

            spacing: 16
            TWText { width: 120; height: 32; verticalAlignment: Text.AlignVCenter; text: look[0] }
            TWButton { type: look[1]; text: gallery.say("Connect", "Подключить") }
            TWButton { type: look[1]; text: gallery.say("Pressed", "Нажата"); down: true }
            TWButton { type: look[1]; text: gallery.say("Disabled", "Недоступна"); enabled: false }
            TWButton {
                type: look[1]; text: gallery.say("Add", "Добавить"); contentType: TWButtonContentType.IconRight
                iconItem.name: "base-actions_add"; size: SizeTypes.XSmall
            }
            TWButton {
                type: look[1]; text: gallery.say("Edit", "Изменить"); contentType: TWButtonContentType.IconOnly
                iconItem.name: "base-actions_edit"
            }
            TWButton {
                type: look[1]; text: gallery.say("Delete", "Удалить"); contentType: TWButtonContentType.IconOnly
                iconItem.name: "base-actions_delete"; enabled: false
            }
        }
    }
    Row {
        spacing: 16
        TWText { width: 120; height: 32; verticalAlignment: Text.AlignVCenter; text: "TWTButton" }
        TWTButton { text: gallery.say("Settings", "Настройки"); iconItem.name: "base-actions_lock" }
        TWTButton {
            text: gallery.say("About program", "О программе")
            iconItem { source: "qrc:/icons/icons_2.0/24x24/base/base_about.svg"; width: 24; height: 24 }
        }
        TWText { height: 32; verticalAlignment: Text.AlignVCenter; text: "TWDropDown" }
        TWDropDown {
            id: dropDown
            text: gallery.say("Add", "Добавить")
            type: TWButtonType.InlineAccent
            menuWidth: 180
            menu: TWContextMenu {
                TWContextMenuItem {
                    text: gallery.say("Resource", "Ресурс"); contentType: TWContextMenuItem.Icon
                    iconItem.name: "connect_web"
                }
                TWContextMenuItem {
                    text: gallery.say("Server", "Сервер"); contentType: TWContextMenuItem.Icon
                    iconItem.name: "connect_server"
                }
                TWContextMenuItem { text: gallery.say("Tunnel", "Туннель"); enabled: false }
            }
        }
        TWDropDown {
            type: TWButtonType.Inline
            contentType: TWButtonContentType.IconOnly
            text: gallery.say("Delete saved passwords", "Удалить сохранённые пароли")
            iconItem.name: "additional-actions_clear"
            menu: TWContextMenu {
                TWContextMenuItem { text: gallery.say("Delete all", "Удалить все") }
            }
        }
    }
    Flow {
        width: parent.width
        spacing: 12
        Repeater {
            model: [
                "base-actions_add", "base-actions_edit", "base-actions_delete", "base-actions_import",
                "base-actions_refresh", "base-actions_download-file-alt", "base-actions_lock",
                "base-actions_unlock", "base-actions_favorite", "base-actions_close", "base-actions_copy",
                "base_about", "base_search", "base_key", "base_no_filter", "table_table_left",
                "table_table_right", "status_complete", "status_information_alt", "status_alert",
                "status_error_alt", "users_profile_default", "connect_connected", "connect_disconnected",
                "connect_server", "connect_web", "connect_tunnel", "display_view", "display_line-up",
                "display_line-down", "view_treetable", "view_list", "additional-actions_clear",
                "direction_any"
            ]
            Column {
                spacing: 6
                TWIcon { name: modelData }
                TWIcon {
                    source: "qrc:/icons/icons_2.0/24x24/" + modelData.split("_")[0] + "/" + modelData + ".svg"
                    width: 24; height: 24
                }
            }
        }
    }
    Row {
        spacing: 32
        TWText { type: TWTextType.Heading; text: gallery.say("Heading", "Заголовок") }
        TWText { text: gallery.say("A text like any other", "Обычный текст") }
        TWText { type: TWTextType.Small; text: gallery.say("Small print", "Мелкий текст") }
        TWText { size: SizeTypes.XSmall; text: gallery.say("Smallest print", "Самый мелкий текст") }
        TWText { enabled: false; text: gallery.say("Disabled", "Недоступно") }
        TWText {
            textFormat: Text.StyledText
            text: "<a href='https://example.ru'>" + gallery.say("A link", "Ссылка") + "</a>, <b>" + TWMarkup.escape("<b>") + "</b>"
        }
    }
}
