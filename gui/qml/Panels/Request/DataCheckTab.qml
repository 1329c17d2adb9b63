import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../../Parts"

// All that was filled in, to be read once more.
TWScrollArea {
    property var dataCheckModel: []  // { name, value, modelVisible }

    textOnly: true
    spacing: 7

    TWText {
        Layout.bottomMargin: 10
        text: qsTr("Check the specified data and click \"Create\". \nTo modify the data, click \"Back\"")
    }
    Repeater {
        model: dataCheckModel
        Detail {
            Layout.maximumWidth: 660
            visible: modelData.modelVisible
            name: modelData.name + ":"
            value: modelData.value
        }
    }
}
