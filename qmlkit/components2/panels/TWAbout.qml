import QtQuick 2.15
import twcomponents 2.0

// What the program says about itself. The site's link opens in the browser; the feedback's is for the
// program to handle.
TWPopup {
    id: control

    property string productNameText
    property string versionText
    property string siteText
    property alias feedbackTextItem: feedback

    width: 700
    contentType: TWPopupContentType.Custom
    firstButtonText: qsTr("Close")
    firstButtonType: TWButtonType.Regular
    onFirstButtonClicked: close()

    customContentItem: Column {
        x: 24
        y: 16
        spacing: 8
        TWText { type: TWTextType.Heading; text: control.productNameText }
        TWText { text: control.versionText }
        TWText { id: feedback; textFormat: Text.StyledText }
        TWText { textFormat: Text.StyledText; text: control.siteText; onLinkActivated: Qt.openUrlExternally(link) }
    }
}
