import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

T.ItemDelegate {
    id: control

    property int contentType: TWListViewDelegateContentType.NoAdditional
    property string additionalText
    property string toolTipText

    implicitWidth: ListView.view ? ListView.view.width : parent ? parent.width : implicitContentWidth + 24
    implicitHeight: contentType === TWListViewDelegateContentType.AdditionalText ? 52 : 32
    leftPadding: 12
    rightPadding: 12
    hoverEnabled: true
    // Arrows lead from the view's current row to the others.
    focusPolicy: ListView.view && ListView.view.currentIndex >= 0 && !ListView.isCurrentItem ? Qt.ClickFocus
                                                                                             : Qt.StrongFocus
    Accessible.role: Accessible.ListItem
    Accessible.name: text
    Accessible.description: additionalText
    Keys.onReturnPressed: clicked()
    Keys.onEnterPressed: clicked()

    contentItem: Item {
        implicitWidth: Math.max(main.implicitWidth, additional.implicitWidth)
        Column {
            anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }
            spacing: 2

            Label {
                id: main
                width: parent.width
                elide: Text.ElideRight
                text: control.text
            }
            Label {
                id: additional
                width: parent.width
                visible: control.contentType === TWListViewDelegateContentType.AdditionalText
                type: TWTextType.Small
                elide: Text.ElideRight
                text: control.additionalText
                color: ThemeState.currentTheme.muted
            }
        }
    }
    background: Rectangle {
        color: control.highlighted ? ThemeState.currentTheme.selected
             : control.hovered ? ThemeState.currentTheme.hover : "transparent"

        FocusRing {
            anchors.margins: 1
            radius: 3
            visible: control.visualFocus
        }
    }
    Tip {
        wanted: control.hovered
        text: control.toolTipText
    }
}
