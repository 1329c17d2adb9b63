import QtQuick 2.15
import QtQml.Models 2.15
import twcomponents 2.0

// Where a column lets choose what its cells must be.
TWButton {
    id: control

    property HeaderSearch search
    property string value

    signal chosen(string value)

    width: 24
    height: 24
    type: TWButtonType.Inline
    contentType: TWButtonContentType.IconOnly
    text: qsTr("Filter")
    iconItem { name: "base_filter"; width: 14; height: 14; color: value ? theme.accent : theme.muted }
    onClicked: menu.open()

    TWContextMenu {
        id: menu
        Instantiator {
            model: control.search.model
            TWContextMenuItem {
                readonly property var row: typeof modelData === "undefined" ? model : modelData
                readonly property string value: row[control.search.valueRole]

                text: row[control.search.textRole]
                contentType: TWContextMenuItem.Icon
                iconItem { name: "base_check"; visible: true; opacity: value === control.value ? 1 : 0 }
                onClicked: control.chosen(control.value = value)
            }
            onObjectAdded: menu.insertItem(index, object)
            onObjectRemoved: menu.removeItem(object)
        }
    }
}
