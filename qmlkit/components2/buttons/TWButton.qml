import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.Button {
    id: control

    property int type: TWButtonType.Regular
    property int contentType: TWButtonContentType.TextOnly
    property int size: SizeTypes.Medium
    property string toolTipText: contentType === TWButtonContentType.IconOnly ? text : ""
    property alias iconItem: icon
    property alias textItem: label
    property alias backgroundItem: plate

    readonly property bool filled: highlighted || type === TWButtonType.Accent || type === TWButtonType.InlineAccent

    implicitWidth: contentType === TWButtonContentType.IconOnly ? 32 : implicitContentWidth + 24
    implicitHeight: 32
    hoverEnabled: true
    Accessible.name: text

    contentItem: Item {
        implicitWidth: row.implicitWidth
        Row {
            id: row
            anchors.centerIn: parent
            spacing: 8
            TWText {
                id: label
                visible: control.contentType !== TWButtonContentType.IconOnly
                text: control.text
                color: control.filled ? ThemeState.currentTheme.textOnAccent : ThemeState.currentTheme.text
            }
            TWIcon {
                id: icon
                visible: control.contentType !== TWButtonContentType.TextOnly
            }
        }
    }
    background: Rectangle {
        id: plate
        radius: 6
        color: control.filled ? ThemeState.currentTheme.accent : "transparent"
        border.color: ThemeState.currentTheme.fieldBorder
        border.width: control.type === TWButtonType.Regular || control.type === TWButtonType.Simple ? 1 : 0
    }
}
