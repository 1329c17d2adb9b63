.pragma library

// What gateways and protected resources can be reached by.

function isHost(text) {
    return /^[a-zA-Z0-9.-]+$/.test(text) && /\./.test(text) && !/^[.-]|[.-]$|\.\.|\.-|-\./.test(text)
}

// Other programs of the client listen on these.
function isTunnelPort(port) {
    return port === 443 || port >= 1024 && port <= 65535 && ![6432, 15432, 18080].includes(port)
}
