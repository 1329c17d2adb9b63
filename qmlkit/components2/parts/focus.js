.pragma library

// The first item within another that Tab would reach, or null.
function first(item) {
    var next = item.nextItemInFocusChain()
    for (var parent = next; parent && parent !== item;) parent = parent.parent
    return parent && next !== item ? next : null
}
