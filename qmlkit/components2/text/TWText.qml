import QtQuick 2.15
import twcomponents 2.0
import "../parts"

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
    renderType: Text.NativeRendering
    font.family: "Open Sans"
    font.pixelSize: [11, 12, 14, 18][size]
    onTypeChanged: if (type === TWTextType.Heading) font.weight = Font.DemiBold  // unbound, so that font.bold works
    color: enabled ? ThemeState.currentTheme.text : ThemeState.currentTheme.disabled
    linkColor: ThemeState.currentTheme.accent

    // A link can be reached by keyboard like a button.
    Loader {
        readonly property var link: /<a\s[^>]*href=["']?([^"'>]*)/i.exec(control.text)

        anchors.fill: parent
        active: link && control.textFormat !== Text.PlainText
        sourceComponent: MouseArea {
            readonly property bool isLink: true

            acceptedButtons: Qt.NoButton
            cursorShape: control.hoveredLink ? Qt.PointingHandCursor : Qt.ArrowCursor
            activeFocusOnTab: true
            Accessible.role: Accessible.Link
            Accessible.name: control.text.replace(/<[^>]*>/g, "")
            Keys.onSpacePressed: control.linkActivated(link[1])
            Keys.onReturnPressed: control.linkActivated(link[1])
            Keys.onEnterPressed: control.linkActivated(link[1])

            FocusRing { visible: parent.activeFocus }
        }
    }
}
