import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.Menu {
    id: control

    implicitWidth: 220
    implicitHeight: contentHeight + 8
    padding: 4
    contentItem: ListView {
        implicitHeight: contentHeight
        model: control.contentModel
        currentIndex: control.currentIndex
    }
    background: Rectangle {
        radius: 6
        color: ThemeState.currentTheme.surface
        border.color: ThemeState.currentTheme.line
    }
}
