import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// One of several rows. Across changes of the model it keeps its choice by value, or else by text; a
// choice that is gone leaves none (-1).
FocusScope {
    id: control

    property alias model: box.model
    property alias textRole: box.textRole
    property alias valueRole: box.valueRole
    property alias currentIndex: box.currentIndex
    property alias currentText: box.currentText
    property alias currentValue: box.currentValue
    property alias hovered: box.hovered
    property string placeholderText
    property string toolTipText
    property string infoMessage
    property bool infoMessageVisible: false
    property alias comboBoxItem: box

    signal activated(int index)

    implicitWidth: 200
    implicitHeight: message.visible ? 52 : 32
    Accessible.ignored: true

    T.ComboBox {
        id: box
        width: parent.width
        height: 32
        focus: true
        hoverEnabled: true
        Accessible.name: control.Accessible.name || control.placeholderText || control.toolTipText
        onActivated: control.activated(index)

        contentItem: TWText {
            leftPadding: 10
            verticalAlignment: Text.AlignVCenter
            elide: Text.ElideRight
            text: box.currentIndex < 0 ? control.placeholderText : box.displayText
        }
        background: Rectangle {
            radius: 6
            color: ThemeState.currentTheme.surface
            border.color: ThemeState.currentTheme.fieldBorder
        }
        delegate: T.ItemDelegate {
            width: box.width
            height: 32
            text: box.textRole ? (Array.isArray(box.model) ? modelData[box.textRole] : model[box.textRole]) : modelData
            highlighted: box.highlightedIndex === index
            contentItem: TWText {
                leftPadding: 10
                verticalAlignment: Text.AlignVCenter
                text: parent.text
            }
            background: Rectangle {
                color: highlighted ? ThemeState.currentTheme.hover : "transparent"
            }
        }
        popup: T.Popup {
            y: box.height + 4
            width: box.width
            implicitHeight: contentItem.implicitHeight
            contentItem: ListView {
                clip: true
                implicitHeight: Math.min(contentHeight, 320)
                model: box.delegateModel
                currentIndex: box.highlightedIndex
            }
            background: Rectangle {
                color: ThemeState.currentTheme.surface
                border.color: ThemeState.currentTheme.line
            }
        }
    }
    TWText {
        id: message
        y: 36
        width: parent.width
        visible: control.infoMessageVisible && text
        type: TWTextType.Small
        text: control.infoMessage
        color: ThemeState.currentTheme.muted
    }
}
