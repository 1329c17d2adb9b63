import QtQuick 2.15
import twcomponents 2.0

// A cell about a revocation list: whether it can be relied on, and why.
Item {
    property var statusOf  // of a row; 0: it can

    // The text comes later than the row, and the status together with it.
    readonly property int status: customStyleData.value === undefined ? 0 : statusOf(customStyleData.style.row)

    TWIcon {
        id: icon
        visible: customStyleData.value !== undefined
        anchors.verticalCenter: parent.verticalCenter
        name: status === 0 ? "status_complete" : "status_information_alt"
        color: status === 0 ? ThemeState.currentTheme.good : ThemeState.currentTheme.accent
    }
    TWText {
        anchors { left: icon.right; leftMargin: 8; right: parent.right; verticalCenter: parent.verticalCenter }
        elide: Text.ElideRight
        text: customStyleData.value || ""
    }
}
