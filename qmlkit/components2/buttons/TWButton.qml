import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.Button {
    id: control

    property int type: TWButtonType.Regular
    property int contentType: TWButtonContentType.TextOnly
    property int size: SizeTypes.Medium
    property string toolTipText: contentType === TWButtonContentType.IconOnly ? text : ""
    property alias iconItem: icon
    property alias textItem: label
    property alias backgroundItem: plate

    // A small arrow tells that a menu opens.
    property bool opensMenu: false

    readonly property SardenaTheme theme: ThemeState.currentTheme
    readonly property bool link: type === TWButtonType.LinkAccent
    readonly property bool outlined: !filled && (type === TWButtonType.Regular || type === TWButtonType.Simple)
    // A tool bar's main action is filled only while it can be pressed.
    readonly property bool filled: highlighted || type === TWButtonType.Accent
                                || type === TWButtonType.InlineAccent && enabled
    // As high as a footer, it keeps away from the edges.
    readonly property real inset: height >= theme.popupFooterHeight ? 12 : 0
    readonly property color ink: !enabled ? theme.disabled
                               : filled ? theme.textOnAccent
                               : link ? theme.accent : theme.text

    implicitWidth: Math.max(link ? 0 : implicitHeight, implicitContentWidth + leftPadding + rightPadding)
    implicitHeight: link ? 24 : size === SizeTypes.Large ? theme.popupFooterHeight : 32
    leftPadding: inset + (link ? 0 : contentType === TWButtonContentType.IconOnly ? 8 : 12)
    rightPadding: leftPadding
    topInset: inset
    bottomInset: inset
    leftInset: inset
    rightInset: inset
    hoverEnabled: true
    Accessible.name: text
    Keys.onPressed: {
        if (event.key !== Qt.Key_Return && event.key !== Qt.Key_Enter) return
        if (!event.isAutoRepeat) clicked()
        // Only now: the key's release, which a handler that takes its time lets in, would undo it, and the panel
        // around the button do its main action, too.
        event.accepted = true
    }

    contentItem: Item {
        implicitWidth: (label.visible ? label.implicitWidth : 0) + row.beside

        Row {
            id: row

            readonly property real beside: (icon.visible ? icon.width + spacing : 0)
                                         + (arrow.visible ? arrow.width + spacing : 0)
                                         - (label.visible ? 0 : spacing)

            anchors.centerIn: parent
            spacing: control.contentType === TWButtonContentType.IconOnly ? 2 : 6

            Label {
                id: label
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, control.availableWidth - row.beside)
                visible: control.contentType !== TWButtonContentType.IconOnly
                elide: Text.ElideRight
                size: control.size === SizeTypes.XSmall ? SizeTypes.Small : SizeTypes.Medium
                font.weight: control.link ? Font.Normal : Font.DemiBold
                font.underline: control.link && control.hovered
                text: control.text
                color: control.ink
            }
            TWIcon {
                id: icon
                anchors.verticalCenter: parent.verticalCenter
                visible: control.contentType !== TWButtonContentType.TextOnly
                color: control.ink
            }
            TWIcon {
                id: arrow
                anchors.verticalCenter: parent.verticalCenter
                width: 12
                height: 12
                visible: control.opensMenu
                name: "table_table_down"
                color: control.ink
            }
        }
    }
    background: Rectangle {
        id: plate
        radius: 6
        color: control.link ? "transparent"
             : control.filled ? (!control.enabled ? control.theme.line
                                 : control.down ? control.theme.accentPressed
                                 : control.hovered ? control.theme.accentHover : control.theme.accent)
             : control.down ? control.theme.line
             : control.hovered ? control.theme.hover
             : control.outlined ? control.theme.surface : "transparent"
        border.color: control.enabled ? control.theme.fieldBorder : control.theme.line
        border.width: control.outlined ? 1 : 0

        FocusRing {
            anchors { leftMargin: control.link ? -5 : -3; rightMargin: anchors.leftMargin }
            visible: control.visualFocus
        }
    }
    Tip {
        wanted: control.hovered || control.visualFocus
        text: control.toolTipText
    }
}
