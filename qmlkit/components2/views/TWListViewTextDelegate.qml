import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

T.ItemDelegate {
    id: control

    property int contentType: TWListViewDelegateContentType.NoAdditional
    property string additionalText
    property string toolTipText

    implicitWidth: parent ? parent.width : 0
    implicitHeight: contentType === TWListViewDelegateContentType.AdditionalText ? 48 : 32
    hoverEnabled: true
    Accessible.name: text

    contentItem: Column {
        leftPadding: 12
        TWText {
            text: control.text
        }
        TWText {
            visible: control.contentType === TWListViewDelegateContentType.AdditionalText
            type: TWTextType.Small
            text: control.additionalText
            color: ThemeState.currentTheme.muted
        }
    }
    background: Rectangle {
        color: control.highlighted ? ThemeState.currentTheme.selected
             : control.hovered ? ThemeState.currentTheme.hover : "transparent"
    }
}
