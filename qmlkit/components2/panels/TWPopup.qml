import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"
import "../parts/focus.js" as Focus

// A modal question or message, as high as its content. Its buttons only tell that they were pressed;
// whoever opened it closes it.
T.Popup {
    id: control

    property string headerText
    property int contentType: TWPopupContentType.Text
    property string contentText
    property Item customContentItem  // gets the width there is

    property int footerType: TWPopupFooterType.OneButton
    property Item customFooter
    property string firstButtonText: qsTr("OK")
    property int firstButtonType: focusSecondButton ? TWButtonType.Regular : TWButtonType.Accent
    property bool firstButtonEnabled: true
    property string secondButtonText: qsTr("Cancel")
    property int secondButtonType: focusSecondButton ? TWButtonType.Accent : TWButtonType.Regular
    property bool focusSecondButton: false  // where the first one destroys something: Return presses the second
    property Item startItem  // has the keyboard at first; null: the first field, or else a button

    property alias contentPage: page
    property SardenaTheme currentTheme: ThemeState.currentTheme

    // Escape presses the last button; with a footer of one's own it is told by escaped.
    signal firstButtonClicked()
    signal secondButtonClicked()
    signal escaped()

    // Where a field or a choice makes no use of Return, it presses the main button.
    function answer(event) {
        var button = focusSecondButton ? secondButton : firstButton
        if (button.visible && button.enabled && !event.isAutoRepeat) button.clicked()
    }

    parent: T.Overlay.overlay
    anchors.centerIn: parent
    width: Math.min(implicitWidth, parent ? parent.width - 16 : Infinity)  // not only once it opens
    implicitWidth: Math.max(440, customContentItem ? customContentItem.implicitWidth + 48 : 0)
    implicitHeight: Math.min(page.implicitHeight, parent ? parent.height - 32 : Infinity)
    modal: true
    focus: true
    closePolicy: T.Popup.NoAutoClose
    T.Overlay.modal: Shade {}

    // The keyboard starts in the first field, or else on a button.
    onVisibleChanged: {
        if (!visible) return
        if (startItem) startItem.forceActiveFocus()
        else Focus.begin([content, ownFooter], focusSecondButton ? secondButton : firstButton)
    }

    // On its way out, it can't be used any more.
    onAboutToShow: lid.visible = false
    onAboutToHide: lid.visible = true

    Binding { target: control.customContentItem; property: "parent"; value: content }
    Binding { target: control.customContentItem; property: "width"; value: content.width }
    Binding { target: control.customFooter; property: "parent"; value: ownFooter }
    Binding { target: control.customFooter; property: "width"; value: ownFooter.width }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 100 }
    }
    exit: Transition {
        NumberAnimation { property: "opacity"; to: 0; duration: 80 }
    }
    background: Rectangle {
        radius: 12
        color: control.currentTheme.popupBgColor
        border.color: control.currentTheme.cmPopupBgBorderColor
    }
    contentItem: FocusScope {
        id: page

        readonly property real implicitHeaderHeight: header.height
        readonly property real implicitFooterHeight: footer.implicitHeight

        focus: true
        onParentChanged: if (parent) parent.Accessible.name = Qt.binding(function() { return control.headerText })
        implicitHeight: implicitHeaderHeight + 24 + body.implicitHeight + implicitFooterHeight
        Keys.onEscapePressed: control.footerType === TWPopupFooterType.Custom ? control.escaped()
                            : control.footerType === TWPopupFooterType.TwoButton ? control.secondButtonClicked()
                            : control.firstButtonClicked()
        Keys.onReturnPressed: control.answer(event)
        Keys.onEnterPressed: control.answer(event)
        Keys.onUpPressed: scroller.bar.decrease()
        Keys.onDownPressed: scroller.bar.increase()

        // Heights follow from widths: these come from the pop-up, not from what it makes of the heights.
        Label {
            id: header
            width: control.width
            height: text ? implicitHeight : 12
            padding: 24
            bottomPadding: 0
            type: TWTextType.Heading
            wrapMode: Text.Wrap
            text: control.headerText
        }
        Item {
            id: body
            anchors { top: header.bottom; bottom: footer.top; topMargin: 12; bottomMargin: 12 }
            x: 24
            width: control.width - 48
            implicitHeight: control.contentType === TWPopupContentType.Text ? message.implicitHeight
                          : control.customContentItem ? control.customContentItem.implicitHeight : 0

            Scroller {
                id: scroller
                anchors { fill: parent; margins: -padding; rightMargin: -16 }  // with focus rings, and the bar
                contentHeight: body.implicitHeight + 2 * padding
                padding: 8

                TWText {
                    id: message
                    x: scroller.padding
                    y: scroller.padding
                    width: body.width
                    visible: control.contentType === TWPopupContentType.Text
                    wrapMode: Text.Wrap
                    lineHeight: 1.15
                    text: control.contentText
                }
                Item {
                    id: content
                    x: scroller.padding
                    y: scroller.padding
                    width: body.width
                    height: body.implicitHeight
                    visible: control.contentType === TWPopupContentType.Custom
                }
            }
        }
        Item {
            id: footer
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
            height: implicitHeight
            implicitHeight: control.footerType === TWPopupFooterType.Custom && control.customFooter
                            ? control.customFooter.implicitHeight : control.currentTheme.popupFooterHeight

            Item {
                id: ownFooter
                anchors.fill: parent
                visible: control.footerType === TWPopupFooterType.Custom
            }
            Row {
                anchors { right: parent.right; rightMargin: 24; verticalCenter: parent.verticalCenter }
                visible: control.footerType !== TWPopupFooterType.Custom
                spacing: 8

                TWButton {
                    id: secondButton
                    visible: control.footerType === TWPopupFooterType.TwoButton
                    type: control.secondButtonType
                    text: control.secondButtonText
                    onClicked: control.secondButtonClicked()
                }
                TWButton {
                    id: firstButton
                    enabled: control.firstButtonEnabled
                    type: control.firstButtonType
                    text: control.firstButtonText
                    onClicked: control.firstButtonClicked()
                }
            }
        }
        MouseArea {
            id: lid
            anchors.fill: parent
            visible: false
        }
    }
}
