import QtQuick 2.15
import twcomponents 2.0
import "../parts"

// A text. Plain unless textFormat says otherwise: whatever comes from outside goes through
// TWMarkup.escape() before it stands in rich text.
Label {
    id: control

    property int linkType: TWLinkType.Accent
    property alias fontItem: control.font
    property string toolTipText: truncated ? Accessible.name : ""

    linkColor: ThemeState.currentTheme.accent
    Accessible.role: Accessible.StaticText
    Accessible.name: textFormat === Text.PlainText ? text : TWMarkup.plain(text)
    Accessible.ignored: !text || links.active

    // A link can be reached by keyboard like a button.
    Loader {
        id: links

        readonly property var link: /<a\s[^>]*href=["']?([^"'>]*)/i.exec(control.text)

        anchors.fill: parent
        active: link && control.textFormat !== Text.PlainText
        sourceComponent: MouseArea {
            readonly property bool isLink: true

            acceptedButtons: Qt.NoButton
            cursorShape: control.hoveredLink ? Qt.PointingHandCursor : Qt.ArrowCursor
            activeFocusOnTab: true
            Accessible.role: Accessible.Link
            Accessible.name: control.Accessible.name
            Keys.onSpacePressed: control.linkActivated(link[1])
            Keys.onReturnPressed: control.linkActivated(link[1])
            Keys.onEnterPressed: control.linkActivated(link[1])

            FocusRing { visible: parent.activeFocus }
        }
    }
    HoverTip { text: control.toolTipText }
}
