import QtQuick 2.15
import twcomponents 2.0

// The tool tip of an item that isn't a control.
Loader {
    id: control

    property string text
    property bool isPicture: false  // which is read out by its tip

    anchors.fill: parent
    active: text
    sourceComponent: Item {
        Accessible.role: Accessible.Graphic
        Accessible.name: control.text
        Accessible.ignored: !control.isPicture

        HoverHandler { id: pointer }
        Tip {
            wanted: pointer.hovered
            text: control.text
        }
    }
}
