import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// Chooses one of a few pages. With tabFillWidth its tabs share the width, each as wide as
// tabMinimumWidth if there is room.
T.TabBar {
    id: control

    property int contentType: TWTabBarContentType.NoAdditionalContent
    property bool tabFillWidth: false
    property real tabMinimumWidth: 0
    property bool underlined: true

    implicitWidth: contentWidth
    implicitHeight: 40
    contentHeight: height
    spacing: 4

    // Tab leads to the current tab, arrows to the others.
    Keys.onLeftPressed: { decrementCurrentIndex(); currentItem.forceActiveFocus(Qt.TabFocusReason) }
    Keys.onRightPressed: { incrementCurrentIndex(); currentItem.forceActiveFocus(Qt.TabFocusReason) }
    Keys.onReturnPressed: {}  // chooses the tab that is chosen, and doesn't answer the dialog around it
    Keys.onEnterPressed: {}

    contentItem: ListView {
        model: control.contentModel
        currentIndex: control.currentIndex
        spacing: control.spacing
        orientation: ListView.Horizontal
        boundsBehavior: Flickable.StopAtBounds
        flickableDirection: Flickable.AutoFlickIfNeeded
        highlightMoveDuration: 0
    }
    background: Item {
        Rectangle {
            visible: control.underlined
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
            height: 1
            color: ThemeState.currentTheme.line
        }
    }
}
