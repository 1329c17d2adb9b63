import QtQuick 2.15

// A column of a TWTreeView. Its customDelegate shows customStyleData: value, selected, dataModel (the
// source model) and style.depth.
QtObject {
    property string role
    property string title
    property real minimumWidth: 32
    property string headerTitleIconName
    property Component customDelegate
}
