import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.TabBar {
    id: control

    property int contentType: TWTabBarContentType.NoAdditionalContent
    property bool tabFillWidth: false
    property real tabMinimumWidth: 0

    implicitWidth: contentWidth
    implicitHeight: 40
    spacing: 2
    contentItem: ListView {
        model: control.contentModel
        currentIndex: control.currentIndex
        spacing: control.spacing
        orientation: ListView.Horizontal
        boundsBehavior: Flickable.StopAtBounds
    }
}
