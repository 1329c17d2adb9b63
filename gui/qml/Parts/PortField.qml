import QtQuick 2.15
import twcomponents 2.0

// A port: of a gateway, unless other bounds are set.
TWTextField {
    property int lowest: 1024
    property int exception: 443  // allowed as well, if lower
    property var reserved: [6432, 15432, 18080]  // other programs of the client listen on these

    readonly property int port: Number(text)
    readonly property bool isValid: (port === exception || port >= lowest && port <= 65535) && !reserved.includes(port)
    readonly property int first: Math.min(exception, lowest)

    isError: enabled && !activeFocus && !isValid
    errorMessage: text ? qsTr("Port number %1 is not allowed").arg(text.trim()) : qsTr("Port number can not be empty")
    infoMessage: qsTr("Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443")
    infoMessageVisible: true
    content: TWTextFieldContent.CounterButton
    validator: RegExpValidator { regExp: /[0-9]{0,5}/ }
    onCounterIncreasePressed: text = port < first || port >= 65535 ? first : port < lowest ? lowest : port + 1
    onCounterDecreasePressed: text = port <= first ? 65535 : port <= lowest ? first : port - 1
}
