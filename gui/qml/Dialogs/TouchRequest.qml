import twcomponents 2.0

// Tells the user to hold an identifier to its reader. It goes once that has happened.
QuestionWindow {
    function tell(text) {
        contentText = text
        open()
    }

    width: 500
    headerText: qsTr("Notification")
    footerType: TWPopupFooterType.Custom
}
