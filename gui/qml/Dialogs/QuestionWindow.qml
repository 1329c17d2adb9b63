import QtQuick 2.15
import QtQuick.Window 2.15
import twcomponents 2.0

// A question in a window of its own, which stays in front of all others: it is seen while the main
// window is hidden, too. Escape presses the second button. The buttons close nothing.
Window {
    id: control

    default property alias content: body.data
    property string headerText
    property string firstButtonText: qsTr("OK")
    property string secondButtonText: qsTr("Cancel")
    property bool firstButtonEnabled: true

    signal firstButtonClicked()
    signal secondButtonClicked()
    signal closed()

    function open() {
        show()
        raise()
        requestActivate()
    }

    width: 470
    height: body.implicitHeight + 120
    title: headerText
    flags: Qt.Dialog | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
    modality: Qt.ApplicationModal
    color: ThemeState.currentTheme.popupBgColor
    onVisibleChanged: if (!visible) closed()

    Column { id: body }
}
