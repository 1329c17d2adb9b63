import QtQuick 2.15
import twcomponents 2.0

// Shows how far the user's clicks on the target have got.
TWPopup {
    id: dialog

    property real progress: 0  // to 1

    headerText: qsTr("Entropy accumulation")
    contentType: TWPopupContentType.Custom
    firstButtonText: qsTr("Cancel")
    firstButtonType: TWButtonType.Regular
    onAboutToShow: progress = 0

    customContentItem: Column {
        spacing: 16

        TWText {
            width: parent.width
            wrapMode: Text.Wrap
            text: qsTr("Point the mouse cursor at the target and press left button")
        }
        TWText {
            width: parent.width
            wrapMode: Text.Wrap
            color: ThemeState.currentTheme.muted
            text: qsTr("Your clicks make your keys impossible to guess. Without a mouse, type any letters instead.")
        }
        TWProgressBar {
            width: parent.width
            text: dialog.headerText
            value: dialog.progress
        }
    }
}
