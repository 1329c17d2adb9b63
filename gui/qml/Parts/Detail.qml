import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// Something to read, with its name beside it.
RowLayout {
    property alias name: label.text
    property alias value: text.text
    property alias wrapMode: text.wrapMode

    Layout.fillWidth: true
    spacing: 16

    TWText {
        id: label
        Layout.fillWidth: true
        Layout.alignment: Qt.AlignTop
        Layout.topMargin: 2
        type: TWTextType.Small
        wrapMode: Text.Wrap
        color: ThemeState.currentTheme.muted
    }
    TWText {
        id: text
        Layout.preferredWidth: 375
        Layout.alignment: Qt.AlignTop
        wrapMode: Text.Wrap
        lineHeight: 1.2
    }
}
