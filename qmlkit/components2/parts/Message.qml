import QtQuick 2.15
import twcomponents 2.0

// What a field says below itself.
TWText {
    property bool isError: false

    y: 36
    width: parent.width
    visible: text
    type: TWTextType.Small
    wrapMode: Text.Wrap
    color: isError ? ThemeState.currentTheme.error : ThemeState.currentTheme.muted
    Accessible.role: isError ? Accessible.AlertMessage : Accessible.StaticText
}
