import QtQuick 2.15
import twcomponents 2.0

// The frame of what can be filled in.
Rectangle {
    property bool active
    property bool hovered
    property bool isError: false

    radius: 6
    color: enabled ? ThemeState.currentTheme.surface : "transparent"
    border.width: enabled && (active || isError) ? 2 : 1
    border.color: !enabled ? ThemeState.currentTheme.line
                : isError ? ThemeState.currentTheme.error
                : active ? ThemeState.currentTheme.accent
                : hovered ? ThemeState.currentTheme.muted : ThemeState.currentTheme.fieldBorder

    FocusRing { visible: parent.active && parent.isError }  // among others that are wrong, too
}
