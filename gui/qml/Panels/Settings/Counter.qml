import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// A setting that is a number, with its unit behind it.
RowLayout {
    id: row

    property string text
    property real labelWidth: 330
    property string unit
    property int value
    property int from: 1
    property int to
    property bool isCircular: false  // each end leads to the other

    // By its buttons.
    function step(by) {
        var next = value + by
        field.text = value = next > to ? (isCircular ? from : to) : next < from ? (isCircular ? to : from) : next
    }

    // What is typed counts at once, but the field may be empty until it is left.
    property bool isTyped: false
    onValueChanged: if (!isTyped) field.text = value

    spacing: 12

    TWText {
        Layout.preferredWidth: row.labelWidth
        wrapMode: Text.Wrap
        text: row.text
    }
    TWTextField {
        id: field
        Layout.preferredWidth: 100
        content: TWTextFieldContent.CounterButton
        counterType: TWTextFieldCounterType.Compact
        validator: IntValidator { bottom: 0; top: row.to; locale: "C" }
        Accessible.name: row.text
        text: "0"
        onTextEdited: {
            isTyped = true
            value = Math.min(to, Math.max(from, Number(text)))
            isTyped = false
            if (Number(text) > to) text = to
        }
        onFocusChanged: if (!focus) text = value
        onCounterIncreasePressed: step(1)
        onCounterDecreasePressed: step(-1)
    }
    TWText {
        Layout.fillWidth: true
        text: row.unit
    }
}
