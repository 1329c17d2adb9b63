import QtQuick 2.15
import twcomponents 2.0

// A text. Plain unless textFormat says otherwise: whatever comes from outside goes through
// TWMarkup.escape() before it stands in rich text.
Text {
    id: control

    property int type: TWTextType.Default
    property int size: type === TWTextType.Heading ? SizeTypes.Large
                     : type === TWTextType.Small ? SizeTypes.Small : SizeTypes.Medium
    property int linkType: TWLinkType.Accent
    property alias fontItem: control.font

    textFormat: Text.PlainText
    font.family: "Open Sans"
    font.pixelSize: [11, 12, 14, 18][size]
    font.weight: type === TWTextType.Heading ? Font.DemiBold : Font.Normal
    color: enabled ? ThemeState.currentTheme.text : ThemeState.currentTheme.disabled
    linkColor: ThemeState.currentTheme.accent
}
