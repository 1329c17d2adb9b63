import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// A modal question or message. Its buttons only tell that they were pressed; whoever opened it closes
// it.
T.Popup {
    id: control

    property string headerText
    property int contentType: TWPopupContentType.Text
    property string contentText
    property Item customContentItem
    property int footerType: TWPopupFooterType.OneButton
    property Item customFooter
    property string firstButtonText: qsTr("OK")
    property int firstButtonType: TWButtonType.Accent
    property bool firstButtonEnabled: true
    property string secondButtonText: qsTr("Cancel")
    property int secondButtonType: TWButtonType.Regular
    // Where the first button destroys something.
    property bool focusSecondButton: false
    property alias contentPage: page
    property SardenaTheme currentTheme: ThemeState.currentTheme

    signal firstButtonClicked()
    signal secondButtonClicked()
    // Escape with a footer of one's own; otherwise it presses the last button.
    signal escaped()

    parent: T.Overlay.overlay
    x: parent ? Math.round((parent.width - width) / 2) : 0
    y: parent ? Math.round((parent.height - height) / 2) : 0
    implicitWidth: 440
    implicitHeight: page.implicitHeight
    modal: true
    focus: true
    closePolicy: T.Popup.NoAutoClose

    onCustomContentItemChanged: if (customContentItem) customContentItem.parent = content
    onCustomFooterChanged: if (customFooter) customFooter.parent = footer

    background: Rectangle {
        radius: 12
        color: control.currentTheme.surface
        border.color: control.currentTheme.line
    }
    contentItem: T.Page {
        id: page
        focus: true
        implicitHeight: implicitHeaderHeight + implicitContentHeight + implicitFooterHeight
        Keys.onEscapePressed: control.footerType === TWPopupFooterType.Custom ? control.escaped()
                            : control.footerType === TWPopupFooterType.TwoButton ? control.secondButtonClicked()
                            : control.firstButtonClicked()
        header: TWText {
            padding: 24
            bottomPadding: 0
            type: TWTextType.Heading
            text: control.headerText
        }
        contentItem: Item {
            id: content
            implicitHeight: childrenRect.height + 48
            TWText {
                x: 24
                y: 16
                width: parent.width - 48
                visible: control.contentType === TWPopupContentType.Text
                wrapMode: Text.Wrap
                text: control.contentText
            }
        }
        footer: Item {
            id: footer
            implicitHeight: control.currentTheme.popupFooterHeight
            Row {
                anchors { right: parent.right; rightMargin: 24; verticalCenter: parent.verticalCenter }
                visible: control.footerType !== TWPopupFooterType.Custom
                spacing: 8
                TWButton {
                    visible: control.footerType === TWPopupFooterType.TwoButton
                    type: control.secondButtonType
                    text: control.secondButtonText
                    onClicked: control.secondButtonClicked()
                }
                TWButton {
                    focus: true
                    enabled: control.firstButtonEnabled
                    type: control.firstButtonType
                    text: control.firstButtonText
                    onClicked: control.firstButtonClicked()
                }
            }
        }
    }
}
