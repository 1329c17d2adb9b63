import QtQuick 2.15
import twcomponents 2.0

// The text beside the mark of a choice.
Label {
    property Item control

    leftPadding: control.indicator.width + 8
    verticalAlignment: Text.AlignVCenter
    wrapMode: Text.Wrap
    visible: text
    text: control.text
}
