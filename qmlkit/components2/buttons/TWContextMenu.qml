import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// Opens below the item it stands in.
T.Menu {
    id: control

    y: parent ? parent.height + 4 : 0
    implicitWidth: parent && parent.menuWidth || 220
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    margins: 4
    padding: 4

    contentItem: ListView {
        implicitHeight: contentHeight
        interactive: false
        model: control.contentModel
        currentIndex: control.currentIndex
    }
    background: Rectangle {
        radius: 6
        color: ThemeState.currentTheme.surface
        border.color: ThemeState.currentTheme.line
    }
}
