import twcomponents 2.0

// Asks before something is done. Whatever doesn't confirm leaves it undone.
TWPopup {
    property var action
    property var refusal  // may be null

    footerType: TWPopupFooterType.TwoButton
    onFirstButtonClicked: end(action)
    onSecondButtonClicked: end(refusal)

    function end(todo) {
        close()
        if (todo) todo()
    }
}
