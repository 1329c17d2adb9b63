pragma Singleton
import QtQuick 2.15
import QtQuick.Window 2.15  // else Qt knows no screens, from here to the end
import "../types"

QtObject {
    property SardenaTheme currentTheme: lightSardenaTheme

    // Between whole scales, native letters stand unevenly.
    readonly property int textRendering: Array.prototype.some.call(Qt.application.screens, function(screen) {
        return screen.devicePixelRatio % 1
    }) ? Text.QtRendering : Text.NativeRendering

    readonly property SardenaTheme lightSardenaTheme: SardenaTheme {
        window: "#F4F6F9"
        surface: "#FFFFFF"
        hover: "#E9EDF3"
        selected: "#DCE8FB"
        line: "#D3D9E2"
        fieldBorder: "#78849A"
        text: "#1A2333"
        muted: "#556074"
        disabled: "#98A2B3"
        accent: "#0B5BD3"
        accentHover: "#094CB0"
        accentPressed: "#073C8C"
        textOnAccent: "#FFFFFF"
        error: "#C8102E"
        good: "#0A7338"
        warning: "#8F5B00"
    }

    readonly property SardenaTheme darkSardenaTheme: SardenaTheme {
        window: "#12161D"
        surface: "#1B212B"
        hover: "#28313E"
        selected: "#1F3A63"
        line: "#343F4F"
        fieldBorder: "#7D8BA1"
        text: "#E9EDF4"
        muted: "#A9B4C6"
        disabled: "#65728A"
        accent: "#7DB0FF"
        accentHover: "#9AC2FF"
        accentPressed: "#5F9BF5"
        textOnAccent: "#0B1626"
        error: "#FF8B8B"
        good: "#4FD184"
        warning: "#F0BC55"
    }
}
