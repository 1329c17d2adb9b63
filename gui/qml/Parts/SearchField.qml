import QtQuick 2.15
import twcomponents 2.0

// What a table is searched for. Forgotten as soon as nobody sees it any more. Return has nothing to add.
TWTextField {
    content: TWTextFieldContent.TextFieldIcon
    textFieldIconItem.source: "qrc:/icons/icons_2.0/16x16/base/base_search.svg"
    placeholderText: qsTr("What do you want to find?")
    Keys.onReturnPressed: {}
    Keys.onEnterPressed: {}
    onVisibleChanged: text = ""
}
