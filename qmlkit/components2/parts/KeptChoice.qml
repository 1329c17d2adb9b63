import QtQuick 2.15

// Holds on to the row that is chosen in a ComboBox while its model changes.
QtObject {
    readonly property int firstRow: -2  // the index of a box for which nobody has chosen yet
    property Item box

    // What was chosen: undefined while there were no rows to choose from, null for none.
    property var chosen
    property int wantedIndex: firstRow
    property bool ready: false

    function key(row) { return String(box.valueRole ? box.valueAt(row) : box.textAt(row)) }

    function setModel(model) {
        ready = false
        box.model = model
        ready = true
        restore()
    }

    // For whenever the box has another index.
    function remember() {
        if (!ready) return
        if (box.count) chosen = box.currentIndex < 0 ? null : key(box.currentIndex)
        else if (chosen === undefined) wantedIndex = box.currentIndex
    }

    // For whenever the box may have other rows.
    function restore() {
        if (!ready || !box.count) return
        var row = box.currentIndex
        if (chosen === undefined) row = wantedIndex === firstRow ? 0 : wantedIndex
        else if (chosen === null) row = -1
        else if (row < 0 || key(row) !== chosen)
            for (row = box.count - 1; row >= 0 && key(row) !== chosen;) --row
        ready = false
        box.currentIndex = row
        ready = true
        if (chosen === undefined && row < box.count) remember()
    }
}
