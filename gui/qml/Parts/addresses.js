.pragma library

// What gateways and protected resources can be reached by.

function isHost(text) { return isDomain(text) && /\./.test(text) }

// Windows has domains without a dot.
function isDomain(text) {
    return /^[a-zA-Z0-9.-]+$/.test(text) && !/^[.-]|[.-]$|\.\.|\.-|-\./.test(text)
}
