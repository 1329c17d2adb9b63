import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// Controls that belong together, below what they are about.
ColumnLayout {
    property alias title: heading.text

    Layout.fillWidth: true
    spacing: 8

    TWText {
        id: heading
        Layout.fillWidth: true
        font.bold: true
        wrapMode: Text.Wrap
    }
}
