import QtQuick 2.15
import twcomponents 2.0

// A cell about a revocation list: whether it can be relied on, and why.
Item {
    property int status  // 0: it can

    TWIcon {
        id: icon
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
