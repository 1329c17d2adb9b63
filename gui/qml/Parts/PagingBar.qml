import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// Leads through the pages of a table, and says how long they are.
TWToolBar {
    id: bar

    property TWTableView table
    property bool countsFromOne: false  // an empty table is a page, too
    readonly property bool hasPages: table.enabled && table.numberOfPage > 0

    spacing: 4

    TWTButton {
        text: qsTr("Back")
        iconItem.source: "qrc:/icons/icons_2.0/16x16/table/table_table_left.svg"
        enabled: hasPages && table.currentPage > 1
        onClicked: --table.currentPage
    }
    TWTButton {
        text: qsTr("Forward")
        iconItem.source: "qrc:/icons/icons_2.0/16x16/table/table_table_right.svg"
        enabled: hasPages && table.currentPage < table.numberOfPage
        onClicked: ++table.currentPage
    }
    TWText {
        Layout.leftMargin: 8
        visible: hasPages || countsFromOne
        text: (hasPages ? table.currentPage : 1) + qsTr(" of ") + (hasPages ? table.numberOfPage : 1)
        color: ThemeState.currentTheme.muted
    }
    Item { Layout.fillWidth: true }
    TWComboBox {
        Layout.preferredWidth: 150
        model: ["5", "10", "15", "25", "50"].map(function(rows) { return { rows: rows, text: qsTr("Qty: ") + rows } })
        textRole: "text"
        valueRole: "rows"
        currentIndex: 3
        toolTipText: qsTr("Rows on a page")
        onActivated: table.elementsInPage = currentValue
    }
}
