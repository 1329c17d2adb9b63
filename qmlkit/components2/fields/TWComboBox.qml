import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0
import "../parts"

// One of several rows: the first unless currentIndex is set. Across changes of the model it keeps its
// choice by value, or by text where there is no valueRole; while that row is gone, none is chosen (-1).
FocusScope {
    id: control

    property var model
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
    property var noteOf: function(row) { return "" }  // a second, smaller line in the list: rows may read alike

    // By the user; returnPressed while the list is closed.
    signal activated(int index)
    signal returnPressed()

    implicitWidth: 200
    implicitHeight: message.visible ? message.y + message.height : 32
    Accessible.ignored: true

    onModelChanged: if (choice.ready) choice.setModel(model)
    Component.onCompleted: {
        choice.wantedIndex = box.currentIndex
        choice.setModel(model)
    }

    KeptChoice {
        id: choice
        box: box
    }
    TypedSearch {
        id: search
        box: box
    }

    T.ComboBox {
        id: box
        width: control.width
        height: 32
        focus: true
        hoverEnabled: true
        currentIndex: choice.firstRow
        font { family: "Open Sans"; pixelSize: 14 }
        Accessible.name: control.Accessible.name || control.placeholderText || control.toolTipText
        Accessible.description: currentIndex < 0 ? "" : displayText
        onActivated: control.activated(index)
        Keys.onPressed: event.accepted = search.take(event.text)
        Keys.onReleased: event.accepted = event.key === Qt.Key_Space && search.text.endsWith(" ")
        Keys.onReturnPressed: popup.visible ? event.accepted = false : control.returnPressed()
        Keys.onEnterPressed: popup.visible ? event.accepted = false : control.returnPressed()
        onCurrentIndexChanged: choice.remember()
        onCurrentTextChanged: choice.restore()
        onCurrentValueChanged: choice.restore()
        onCountChanged: choice.restore()

        background: FieldFrame {
            active: box.visualFocus || box.popup.visible
            hovered: box.hovered
        }
        contentItem: Label {
            leftPadding: 10
            rightPadding: 32
            verticalAlignment: Text.AlignVCenter
            elide: Text.ElideRight
            text: box.currentIndex < 0 ? control.placeholderText : box.displayText
            color: box.currentIndex >= 0 ? ThemeState.currentTheme.text
                 : enabled ? ThemeState.currentTheme.muted : ThemeState.currentTheme.disabled
        }
        indicator: TWIcon {
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            width: 14
            height: 14
            name: "table_table_down"
            color: enabled ? ThemeState.currentTheme.muted : ThemeState.currentTheme.disabled
        }
        delegate: T.ItemDelegate {
            id: row
            width: ListView.view.width
            height: note.visible ? note.y + note.height : 32
            text: box.textAt(index)
            highlighted: box.highlightedIndex === index
            // Once typing has led past those before it.
            onHighlightedChanged: if (highlighted && box.popup.visible) Qt.callLater(TWSpeech.follow, row)
            hoverEnabled: !search.leads
            Accessible.name: note.text ? text + ", " + note.text : text
            contentItem: Item {
                Label {
                    width: parent.width
                    height: 32
                    leftPadding: 10
                    rightPadding: 10
                    verticalAlignment: Text.AlignVCenter
                    elide: Text.ElideRight
                    font.weight: box.currentIndex === index ? Font.DemiBold : Font.Normal
                    text: row.text
                }
                Label {
                    id: note
                    y: 26
                    width: parent.width
                    leftPadding: 10
                    rightPadding: 10
                    bottomPadding: 6
                    visible: text
                    type: TWTextType.Small
                    wrapMode: Text.Wrap
                    color: ThemeState.currentTheme.muted
                    text: control.noteOf(index)
                }
            }
            background: Rectangle {
                radius: 4
                color: row.highlighted ? ThemeState.currentTheme.hover : "transparent"

                FocusRing {
                    anchors.margins: 0
                    radius: 4
                    visible: row.highlighted && box.visualFocus
                }
            }
        }
        popup: T.Popup {
            y: box.height + 4
            width: box.width
            implicitHeight: contentItem.implicitHeight + 8
            margins: 4
            padding: 4
            onClosed: {
                search.text = ""
                search.leads = false
            }
            contentItem: ListView {
                clip: true
                implicitHeight: Math.min(contentHeight, 8 * 32)
                boundsBehavior: Flickable.StopAtBounds
                model: box.delegateModel
                currentIndex: box.highlightedIndex
                highlightMoveDuration: 0
                T.ScrollBar.vertical: ScrollMark {}

                HoverHandler {
                    readonly property point place: point.scenePosition
                    onPlaceChanged: search.leads = false
                }
            }
            background: Rectangle {
                radius: 6
                color: ThemeState.currentTheme.surface
                border.color: ThemeState.currentTheme.line
            }
        }
        Tip {
            wanted: box.hovered
            text: control.toolTipText
        }
    }
    Message {
        id: message
        text: control.infoMessageVisible ? control.infoMessage : ""
    }
}
