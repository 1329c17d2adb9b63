import twcomponents 2.0

// Asks before something is done. Whatever closes it without a confirmation is a refusal.
TWPopup {
    property var action
    property var refusal  // may be null

    property bool isConfirmed: false

    footerType: TWPopupFooterType.TwoButton
    onFirstButtonClicked: {
        isConfirmed = true
        close()
    }
    onSecondButtonClicked: close()
    onClosed: {
        var answer = isConfirmed ? action : refusal
        isConfirmed = false
        // It may ask something itself, which needs the place of this question.
        if (answer) Qt.callLater(() => answer())
    }
}
