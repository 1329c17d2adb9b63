import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The tool tip of the control it stands in.
Loader {
    id: control

    property bool wanted
    property string text
    readonly property bool isShown: wanted && text

    // Once there, it stays. Qt would give its number to the next text, which screen readers then take for a tip and
    // don't read.
    active: false
    onIsShownChanged: active = true
    sourceComponent: T.ToolTip {
        parent: control.parent
        x: Math.round((parent.width - width) / 2)
        y: parent.height + 6
        margins: 4
        padding: 6
        implicitWidth: Math.min(implicitContentWidth + 16, 480)
        implicitHeight: implicitContentHeight + 12
        visible: control.isShown
        contentItem: Label {
            leftPadding: 2
            type: TWTextType.Small
            wrapMode: Text.Wrap
            text: control.text
        }
        background: Rectangle {
            radius: 6
            color: ThemeState.currentTheme.window
            border.color: ThemeState.currentTheme.line
        }
    }
}
