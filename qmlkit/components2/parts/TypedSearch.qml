import QtQuick 2.15

// Leads a ComboBox to the row that begins with what is typed. What comes within a second counts together, spaces, too:
// certificates of one person differ at their end.
Timer {
    property Item box
    property string text
    property bool leads: false  // and not the pointer, which may rest over the list that turns below it

    // Whether there is nothing left to do for the box, which leads from row to row by a single letter itself.
    function take(typed) {
        if (typed < " ") return false  // no character
        var row = box.find(text + typed, Qt.MatchStartsWith)
        // A space also opens the list and chooses from it.
        if (typed === " " && (!text || row < 0)) return false
        text += typed
        leads = true
        restart()
        if (text === typed.repeat(text.length)) return false
        if (row >= 0) turnTo(row)
        return true
    }

    function turnTo(row) {
        if (box.popup.visible) {
            while (box.highlightedIndex < row) box.incrementCurrentIndex()
            while (box.highlightedIndex > row) box.decrementCurrentIndex()
        } else if (box.currentIndex !== row) {
            box.currentIndex = row
            box.activated(row)
        }
    }

    interval: 1000
    onTriggered: text = ""
}
