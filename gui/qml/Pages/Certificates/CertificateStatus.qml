import QtQuick 2.15
import twcomponents 2.0

// The cell that tells whether a certificate is valid: a state word and, behind ";", what to show.
Item {
    readonly property var parts: String(customStyleData.value || "").split(";")

    Rectangle {
        id: dot
        visible: customStyleData.value !== undefined  // not yet checked
        anchors.verticalCenter: parent.verticalCenter
        width: 8
        height: 8
        radius: 4
        color: parts[0] === "Valid" ? ThemeState.currentTheme.good : ThemeState.currentTheme.error
    }
    TWText {
        anchors { left: dot.right; leftMargin: 8; right: parent.right; verticalCenter: parent.verticalCenter }
        elide: Text.ElideRight
        text: parts[1] || ""
    }
}
