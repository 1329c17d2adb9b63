import QtQuick 2.15
import twcomponents 2.0
import "addresses.js" as Addresses

// The address of a server or resource. An empty one is a mistake only once the field has been left.
// Many copy it from a browser: a field that took only its letters would read "httpswiki.example.ru".
TWTextField {
    property int longest: 64
    property bool isTaken: false
    property string takenMessage
    property bool wasLeft: false
    readonly property string host: Addresses.hostOf(text)
    readonly property bool isValid: Addresses.isHost(host) && !isTaken

    function show(address) {
        text = address
        wasLeft = false
    }

    isError: enabled && (isTaken || !activeFocus && !isValid && (host || wasLeft))
    errorMessage: isTaken ? takenMessage
                : host ? qsTr("Address does not match required format") : qsTr("Address can not be empty")
    validator: RegExpValidator {
        regExp: new RegExp("(https?://)?[a-zA-Z0-9.-]{0," + longest + "}([:/?#].*)?")
    }
    onActiveFocusChanged: if (!activeFocus) wasLeft = true
}
