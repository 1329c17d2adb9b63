import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// A setting that is a number, with its unit behind it.
RowLayout {
    id: row

    property string text
    property string unit
    property int value
    property int from: 1
    property int to
    property bool isCircular: false  // each end leads to the other

    function set(number) {
        if (number > to) number = isCircular ? from : to
        else if (number < from) number = isCircular ? to : from
        value = number
    }

    spacing: 12

    TWText {
        Layout.preferredWidth: 330
        wrapMode: Text.Wrap
        text: row.text
    }
    TWTextField {
        id: field
        Layout.preferredWidth: 100
        content: TWTextFieldContent.CounterButton
        counterType: TWTextFieldCounterType.Compact
        validator: IntValidator { bottom: 0; top: row.to }
        Accessible.name: row.text
        onTextEdited: {
            set(Math.max(from, Number(text)))
            text = value
        }
        onCounterIncreasePressed: set(value + 1)
        onCounterDecreasePressed: set(value - 1)

        Binding { target: field; property: "text"; value: row.value }
    }
    TWText {
        Layout.fillWidth: true
        text: row.unit
    }
}
