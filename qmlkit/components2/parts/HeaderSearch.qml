import QtQuick 2.15

// The rows to choose from in a header.
QtObject {
    property var model
    property string valueRole
    property string textRole
}
