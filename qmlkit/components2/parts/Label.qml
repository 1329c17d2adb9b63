import QtQuick 2.15
import twcomponents 2.0

// A text within a control, which speaks for it.
Text {
    property int type: TWTextType.Default
    property int size: type === TWTextType.Heading ? SizeTypes.Large
                     : type === TWTextType.Small ? SizeTypes.Small : SizeTypes.Medium

    textFormat: Text.PlainText
    renderType: ThemeState.textRendering
    font.family: "Open Sans"
    font.pixelSize: [11, 12, 14, 18][size]
    onTypeChanged: if (type === TWTextType.Heading) font.weight = Font.DemiBold  // unbound, so that font.bold works
    // What can't be changed is still read.
    color: enabled ? ThemeState.currentTheme.text : ThemeState.currentTheme.muted
}
