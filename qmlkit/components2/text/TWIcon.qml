import QtQuick 2.15
import twcomponents 2.0

// A picture in one colour, named by its address or, for the kit's own, by its name alone:
// "base_key" is qrc:/icons/icons_2.0/16x16/base/base_key.svg.
Item {
    property url source: name ? "qrc:/icons/icons_2.0/16x16/" + name.split("_")[0] + "/" + name + ".svg" : ""
    property string name
    property color color: ThemeState.currentTheme.text

    implicitWidth: 16
    implicitHeight: 16
}
