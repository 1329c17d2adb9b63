import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../parts"

// One step, with its number until it is done.
Item {
    id: control

    property string text
    property int state: TWProgressIndicatorItemState.Next

    readonly property SardenaTheme theme: ThemeState.currentTheme
    readonly property bool current: state === TWProgressIndicatorItemState.Current
    readonly property bool done: state === TWProgressIndicatorItemState.Done

    implicitWidth: label.x + widthOf(text) + 24
    implicitHeight: Math.max(40, label.height)
    Layout.fillWidth: true
    Layout.minimumWidth: label.x + Math.max.apply(null, text.split(" ").map(widthOf)) + 24
    Layout.maximumWidth: implicitWidth
    Accessible.role: Accessible.StaticText
    Accessible.name: text

    function widthOf(text) {
        font.font  // asked again when it changes
        return Math.ceil(font.advanceWidth(text)) + 1
    }

    FontMetrics {
        id: font
        font: label.font
    }
    Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: 24
        height: 24
        radius: 12
        color: control.current ? control.theme.accent : "transparent"
        border.width: control.current ? 0 : 1.5
        border.color: control.done ? control.theme.good : control.theme.fieldBorder

        TWIcon {
            anchors.centerIn: parent
            width: 14
            height: 14
            visible: control.done
            name: "base_check"
            color: control.theme.good
        }
        Label {
            anchors.centerIn: parent
            visible: !control.done
            type: TWTextType.Small
            font.weight: Font.DemiBold
            // Its place among the steps that are shown.
            text: {
                var number = 1
                var steps = control.parent ? control.parent.children : []
                for (var i = 0; i < steps.length && steps[i] !== control; ++i)
                    if (steps[i].visible && steps[i].text !== undefined) ++number
                return number
            }
            color: control.current ? control.theme.textOnAccent : control.theme.muted
        }
    }
    Label {
        id: label
        anchors.verticalCenter: parent.verticalCenter
        x: 32
        width: control.width - 56
        type: TWTextType.Small
        wrapMode: Text.WordWrap
        font.weight: control.current ? Font.DemiBold : Font.Normal
        text: control.text
        color: control.current ? control.theme.text : control.theme.muted
    }
}
