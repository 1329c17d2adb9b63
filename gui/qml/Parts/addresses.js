.pragma library

// What gateways and protected resources can be reached by.

// Many copy an address from a browser.
function hostOf(text) { return text.trim().replace(/^https?:\/\//, "").replace(/[/?#].*/, "") }

function isHost(text) { return isDomain(text) && /\./.test(text) }

// Windows has domains without a dot.
function isDomain(text) {
    return /^[a-zA-Z0-9.-]+$/.test(text) && !/^[.-]|[.-]$|\.\.|\.-|-\./.test(text)
}
