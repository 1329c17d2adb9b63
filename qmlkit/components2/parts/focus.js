.pragma library

// Where the keyboard begins in something that opens: on the first item that Tab would reach within one
// of the places, links aside, or else on the given item. Who opened it by keyboard sees where.
function begin(places, otherwise, opener) {
    var start = places.map(first).concat([otherwise]).find(Boolean)
    start.forceActiveFocus(opener && opener.visualFocus ? Qt.TabFocusReason : Qt.OtherFocusReason)
}

function first(place) {
    var item = place.nextItemInFocusChain()
    for (var parent = item; parent && parent !== place;) parent = parent.parent
    return parent && item !== place && !item.isLink ? item : null
}
