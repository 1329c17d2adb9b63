import QtQuick 2.15
import QtQuick.Window 2.15
import twcomponents 2.0
import "../parts"
import "../parts/icons.js" as Icons

// A drawing in one colour: one of the kit's by its name, or any SVG file of the resources by its address.
Item {
    id: control

    property string name
    property url source: Icons.address(name)
    property color color: enabled ? ThemeState.currentTheme.text : ThemeState.currentTheme.disabled

    property string toolTipText

    implicitWidth: 16
    implicitHeight: 16

    Image {
        anchors.fill: parent
        sourceSize: Qt.size(width * Screen.devicePixelRatio, height * Screen.devicePixelRatio)
        source: String(control.source) && width > 0 && height > 0
                ? "image://twicon/" + String(control.color).slice(1) + String(control.source).replace("qrc:", "") : ""
    }
    HoverTip {
        isPicture: true
        text: control.toolTipText
    }
}
