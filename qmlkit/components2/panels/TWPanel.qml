import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"
import "../parts/focus.js" as Focus

// A modal panel that slides in from the window's right edge, as high as the window, wherever this item
// itself lies.
Item {
    id: control

    default property alias panelContentItem: body.data
    property string panelTitle
    property int headerContent: TWPanelHeaderContent.CloseButton | TWPanelHeaderContent.HeaderTitle
    property real panelOpenedWidth: 550
    property real panelFullOpenedWidth: sheet.parent ? sheet.parent.width : 0
    property string state: "close"  // or "open", "fullOpen": set by the functions below, at once
    readonly property bool opened: state !== "close"

    function open() { state = "open" }
    function openToFull() { state = "fullOpen" }
    function close() { state = "close" }

    // For panels that want to ask first: called by the header's close button and by Escape. Where it
    // returns true, the panel stays open.
    function aboutToCloseByHeaderButton() { return false }

    function closeByHeaderButton() {
        if (!control.aboutToCloseByHeaderButton()) close()
    }

    visible: false  // takes no room in a layout
    onOpenedChanged: opened ? sheet.open() : sheet.close()

    T.Popup {
        id: sheet
        parent: T.Overlay.overlay
        x: parent ? parent.width - width : 0
        width: !parent ? 0 : Math.min(parent.width, control.state === "fullOpen" ? control.panelFullOpenedWidth
                                                                                : control.panelOpenedWidth)
        height: parent ? parent.height : 0
        modal: true
        focus: true
        closePolicy: T.Popup.NoAutoClose
        T.Overlay.modal: Shade {}
        onVisibleChanged: if (visible) Focus.begin([body], closeButton)

        enter: Transition {
            NumberAnimation { property: "x"; from: sheet.x + 80; duration: 120; easing.type: Easing.OutCubic }
            NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 120 }
        }
        exit: Transition {
            NumberAnimation { property: "opacity"; to: 0; duration: 80 }
        }
        background: Rectangle {
            color: ThemeState.currentTheme.window
            Rectangle {
                width: 1
                height: parent.height
                color: ThemeState.currentTheme.line
            }
        }
        contentItem: FocusScope {
            focus: true
            onParentChanged: if (parent) parent.Accessible.name = Qt.binding(function() { return control.panelTitle })
            Keys.onEscapePressed: control.closeByHeaderButton()

            Rectangle {
                id: header
                width: parent.width
                height: visible ? 56 : 0
                visible: control.headerContent
                color: ThemeState.currentTheme.surface

                Label {
                    anchors { left: parent.left; leftMargin: 16; right: closeButton.left }
                    anchors.verticalCenter: parent.verticalCenter
                    visible: control.headerContent & TWPanelHeaderContent.HeaderTitle
                    type: TWTextType.Heading
                    elide: Text.ElideRight
                    text: control.panelTitle
                }
                TWButton {
                    id: closeButton
                    anchors { right: parent.right; rightMargin: 12; verticalCenter: parent.verticalCenter }
                    visible: control.headerContent & TWPanelHeaderContent.CloseButton
                    type: TWButtonType.Inline
                    contentType: TWButtonContentType.IconOnly
                    iconItem.name: "base-actions_close"
                    text: qsTr("Close")
                    onClicked: control.closeByHeaderButton()
                }
                Rectangle {
                    anchors.bottom: parent.bottom
                    width: parent.width
                    height: 1
                    color: ThemeState.currentTheme.line
                }
            }
            Item {
                id: body
                anchors { top: header.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
            }
            MouseArea {  // on its way out, it can't be used any more
                anchors.fill: parent
                visible: !control.opened
            }
        }
    }
}
