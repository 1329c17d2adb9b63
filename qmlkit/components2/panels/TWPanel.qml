import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// A modal panel at the right edge of the window, as high as the window. Where this item itself lies
// doesn't matter.
Item {
    id: control

    default property alias content: body.data
    property alias panelContentItem: body
    property string panelTitle
    property int headerContent: TWPanelHeaderContent.CloseButton | TWPanelHeaderContent.HeaderTitle
    property real panelOpenedWidth: 550
    property real panelFullOpenedWidth: sheet.parent ? sheet.parent.width : 0
    readonly property bool opened: state !== "close"

    // Asked by the header's close button and by Escape; returning true keeps the panel open.
    property var aboutToCloseByHeaderButton

    function open() { state = "open" }
    function openToFull() { state = "fullOpen" }
    function close() { state = "close" }

    state: "close"
    onOpenedChanged: opened ? sheet.open() : sheet.close()

    T.Popup {
        id: sheet
        parent: T.Overlay.overlay
        x: parent ? parent.width - width : 0
        width: parent ? Math.min(parent.width, control.state === "fullOpen" ? control.panelFullOpenedWidth
                                                                            : control.panelOpenedWidth) : 0
        height: parent ? parent.height : 0
        modal: true
        focus: true
        closePolicy: T.Popup.NoAutoClose
        background: Rectangle {
            color: ThemeState.currentTheme.window
        }
        contentItem: FocusScope {
            focus: true
            Keys.onEscapePressed: closeButton.clicked()

            TWText {
                x: 16
                y: 12
                type: TWTextType.Heading
                visible: control.headerContent & TWPanelHeaderContent.HeaderTitle
                text: control.panelTitle
            }
            TWButton {
                id: closeButton
                anchors { right: parent.right; top: parent.top; margins: 8 }
                visible: control.headerContent & TWPanelHeaderContent.CloseButton
                type: TWButtonType.Inline
                contentType: TWButtonContentType.IconOnly
                iconItem.name: "base-actions_close"
                text: qsTr("Close")
                onClicked: if (!control.aboutToCloseByHeaderButton || !control.aboutToCloseByHeaderButton()) control.close()
            }
            Item {
                id: body
                anchors { fill: parent; topMargin: 48 }
            }
        }
    }
}
