import QtQuick.Layouts 1.15
import twcomponents 2.0

// A setting that is on or off.
TWCheckBox {
    property alias value: box.checked

    id: box
    Layout.fillWidth: true
}
