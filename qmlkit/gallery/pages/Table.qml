import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

ColumnLayout {
    spacing: 12

    TWToolBar {
        Layout.fillWidth: true
        spacing: 4
        TWButton {
            type: TWButtonType.InlineAccent; text: gallery.say("Connect", "Подключить")
            enabled: table.selectionSource.count === 1
        }
        TWButton { type: TWButtonType.InlineAccent; text: gallery.say("Disconnect", "Отключить"); enabled: false }
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Add", "Добавить"); iconItem.name: "base-actions_add"
        }
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Edit", "Изменить"); iconItem.name: "base-actions_edit"
            enabled: table.selectionSource.count === 1
        }
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Delete", "Удалить"); iconItem.name: "base-actions_delete"; enabled: false
        }
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Refresh", "Обновить"); iconItem.name: "base-actions_refresh"
        }
        TWTextField {
            id: search
            Layout.fillWidth: true
            content: TWTextFieldContent.TextFieldIcon
            textFieldIconItem.name: "base_search"
            placeholderText: gallery.say("What do you want to find?", "Что вы хотите найти?")
        }
    }
    TWTableView {
        id: table
        objectName: "table"
        Layout.fillWidth: true
        Layout.fillHeight: true
        sourceModel: profiles
        filterString: search.text
        pagingEnabled: true
        elementsInPage: quantity.currentValue
        sortIndicatorColumn: 1
        emptyDataText: gallery.say("No Data", "Нет данных")

        TWTableViewColumn {
            role: "isDefault"
            width: 50
            resizable: false
            customDelegate: Item {
                TWIcon { anchors.centerIn: parent; visible: customStyleData.value; name: "users_profile_default" }
            }
        }
        TWTableViewColumn {
            role: "name"
            title: gallery.say("Name", "Имя")
            width: 250
            enableSort: true
            customDelegate: Item {
                TWIcon {
                    id: state
                    anchors.verticalCenter: parent.verticalCenter
                    readonly property bool ready: profiles.get(customStyleData.style.row).ready
                    name: ready ? "status_complete" : "status_error_alt"
                    color: ready ? ThemeState.currentTheme.good : ThemeState.currentTheme.error
                }
                TWText {
                    anchors { left: state.right; leftMargin: 8; right: parent.right; verticalCenter: parent.verticalCenter }
                    elide: Text.ElideRight
                    text: customStyleData.value
                }
            }
        }
        TWTableViewColumn {
            role: "address"; title: gallery.say("Address", "Адрес"); minimumWidth: 250; enableSort: true
        }
        TWTableViewColumn {
            role: "status"
            title: gallery.say("State", "Состояние")
            minimumWidth: 300
            enableSort: true
            headerSearchType: TWTableHeaderSearchType.ComboBox
            comboBoxHeaderSearchItem {
                valueRole: "value"; textRole: "text"
                model: [{ value: "", text: gallery.say("All", "Все") },
                        { value: "Ready to connect", text: gallery.say("Ready", "Готовые") }]
            }
        }
    }
    RowLayout {
        spacing: 4
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Back", "Назад"); iconItem.name: "table_table_left"
            enabled: table.currentPage > 1; onClicked: --table.currentPage
        }
        TWButton {
            type: TWButtonType.Inline; contentType: TWButtonContentType.IconOnly
            text: gallery.say("Forward", "Вперёд"); iconItem.name: "table_table_right"
            enabled: table.currentPage < table.numberOfPage; onClicked: ++table.currentPage
        }
        TWText {
            Layout.margins: 8; text: table.currentPage + gallery.say(" of ", " из ") + table.numberOfPage
            color: ThemeState.currentTheme.muted
        }
        TWComboBox {
            id: quantity
            Layout.preferredWidth: 150
            model: [5, 10, 15, 25, 50].map(function(n) { return { value: n, text: gallery.say("Qty: ", "Кол-во: ") + n } })
            textRole: "text"
            valueRole: "value"
            currentIndex: 2
            Accessible.name: gallery.say("Rows in a page", "Строк на странице")
        }
    }

    ListModel {
        id: profiles
        Component.onCompleted: {
            for (var i = 1; i <= 40; ++i)
                append({
                    isDefault: i === 2,
                    name: (i % 3 === 1 ? "Офис Москва " : "Branch ") + i,
                    address: "gw%1.example.ru; 10.0.%1.1".arg(i),
                    ready: i % 7 !== 4,
                    status: i % 7 === 4 ? "Certificate is not bound to the profile" : "Ready to connect"
                })
            table.selectionSource.select(1)
        }
    }
}
