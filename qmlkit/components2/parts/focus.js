.pragma library

// Where the keyboard begins in something that opens: on the first item that Tab would reach within one
// of the places, links aside, or else on the given item.
function begin(places, otherwise) { places.map(first).concat([otherwise]).find(Boolean).forceActiveFocus() }

function first(place) {
    var item = place.nextItemInFocusChain()
    for (var parent = item; parent && parent !== place;) parent = parent.parent
    return parent && item !== place && !item.isLink ? item : null
}
