import QtQuick 2.15
import QtQuick.Window 2.15
import twcomponents 2.0

// A pop-up in a window of its own, which stays in front of all others: it is seen while the main window
// is hidden, too. Its buttons close nothing, and Escape presses the second one.
Window {
    id: control

    property alias headerText: popup.headerText
    property alias contentText: popup.contentText
    property alias customContentItem: popup.customContentItem  // in place of the text
    property alias firstButtonText: popup.firstButtonText
    property alias secondButtonText: popup.secondButtonText
    property alias firstButtonEnabled: popup.firstButtonEnabled
    property alias footerType: popup.footerType
    property alias focusSecondButton: popup.focusSecondButton
    property alias startItem: popup.startItem
    property int offset: 0  // from the middle
    readonly property Window owner: mainWindow.visible ? mainWindow : null

    signal firstButtonClicked()
    signal secondButtonClicked()
    signal aboutToOpen()
    signal closed()

    function open() {
        aboutToOpen()
        // This window opens where that one is. Small programs have no tray.
        if (typeof systemTray !== "undefined") systemTray.bringHere(owner)
        show()
        raise()
        requestActivate()
    }

    // On scales that aren't whole, window managers take a pixel or two off: in height there is one to spare, and
    // the width would shrink with each opening.
    width: 470
    minimumWidth: width
    height: Math.min(Math.ceil(popup.contentPage.implicitHeight) + 1, Screen.desktopAvailableHeight)
    x: offset + Math.round(owner ? owner.x + (owner.width - width) / 2 : Screen.virtualX + (Screen.width - width) / 2)
    y: offset + Math.round(owner ? owner.y + (owner.height - height) / 2 : Screen.virtualY + (Screen.height - height) / 2)
    title: mainWindow.title
    transientParent: owner
    flags: Qt.Dialog | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
    modality: Qt.ApplicationModal
    color: ThemeState.currentTheme.popupBgColor
    onVisibleChanged: if (!visible) closed()

    // As below any other dialog.
    Rectangle {
        parent: mainWindow.contentItem
        anchors.fill: parent
        z: 1
        visible: control.visible
        color: ThemeState.currentTheme.shade
    }
    TWPopup {
        id: popup
        anchors.centerIn: undefined  // between two pixels, its lower edge would be cut off
        width: control.width
        height: control.height
        visible: control.visible
        dim: false
        contentType: customContentItem ? TWPopupContentType.Custom : TWPopupContentType.Text
        footerType: TWPopupFooterType.TwoButton
        background: Rectangle {
            color: popup.currentTheme.popupBgColor
            border.color: popup.currentTheme.cmPopupBgBorderColor

            // There is no title bar to move the window by. After a mere click, window managers would wait for
            // a movement and keep the keyboard.
            DragHandler {
                target: null
                onActiveChanged: if (active) control.startSystemMove()
            }
        }
        onFirstButtonClicked: control.firstButtonClicked()
        onSecondButtonClicked: control.secondButtonClicked()
    }
}
