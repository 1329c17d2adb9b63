.pragma library

// What gateways and protected resources can be reached by.

function isHost(text) {
    return /^[a-zA-Z0-9.-]+$/.test(text) && /\./.test(text) && !/^[.-]|[.-]$|\.\.|\.-|-\./.test(text)
}
