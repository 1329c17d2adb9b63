import QtQuick 2.15
import twcomponents 2.0

// A column of a TWTableView. Its customDelegate shows customStyleData: value, selected, dataModel (the
// source model) and style.row (the row there).
QtObject {
    property string role
    property string title
    property real width: 0  // 0: what the others leave
    property real minimumWidth: 32
    property bool resizable: true
    property bool visible: true
    property bool enableSort: false
    property bool enableFilter: visible
    property bool inlineTypeRole: false
    property url headerTitleIconSource
    property int headerSearchType: TWTableHeaderSearchType.None
    readonly property QtObject comboBoxHeaderSearchItem: QtObject {
        property var model
        property string valueRole
        property string textRole
    }
    property Component customDelegate
}
