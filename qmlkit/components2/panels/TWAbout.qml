import QtQuick 2.15
import twcomponents 2.0
import "../parts"

// What the program says about itself. The site's link opens in the browser; the feedback's is for the
// program to handle. Columns without text are hidden.
TWPopup {
    id: control

    property string productNameText
    property string versionText
    property string siteText  // may be rich text, as feedbackTextItem.text
    property alias feedbackTextItem: feedback.textItem

    implicitWidth: 700
    contentType: TWPopupContentType.Custom
    firstButtonText: qsTr("Close")
    firstButtonType: TWButtonType.Regular
    onFirstButtonClicked: close()

    customContentItem: Column {
        topPadding: 12
        spacing: 32

        Row {
            spacing: 16
            TWIcon {
                anchors.verticalCenter: parent.verticalCenter
                width: 56
                height: 56
                source: "qrc:/icons/icons_2.0/24x24/base/base_shield.svg"
                color: ThemeState.currentTheme.accent
            }
            TWText {
                anchors.verticalCenter: parent.verticalCenter
                type: TWTextType.Heading
                text: control.productNameText
            }
        }
        Row {
            spacing: 32
            AboutColumn {
                title: qsTr("Version")
                textItem.text: control.versionText
            }
            AboutColumn {
                id: feedback
                title: qsTr("Feedback")
                textItem.textFormat: Text.StyledText
            }
            AboutColumn {
                title: qsTr("Developer's website")
                textItem.textFormat: Text.StyledText
                textItem.text: control.siteText
                textItem.onLinkActivated: Qt.openUrlExternally(link)
            }
        }
    }
}
