import QtQuick 2.15
import twcomponents 2.0
import "addresses.js" as Addresses

// The port of a gateway.
TWTextField {
    readonly property bool isValid: Addresses.isTunnelPort(Number(text))

    isError: !activeFocus && !isValid
    errorMessage: text ? qsTr("Port number %1 is not allowed").arg(text.trim()) : qsTr("Port number can not be empty")
    infoMessage: qsTr("Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443")
    infoMessageVisible: true
    content: TWTextFieldContent.CounterButton
    validator: RegExpValidator { regExp: /[0-9]{0,5}/ }
    onCounterIncreasePressed: {
        var port = Number(text)
        text = port < 443 || port >= 65535 ? 443 : port < 1024 ? 1024 : port + 1
    }
    onCounterDecreasePressed: {
        var port = Number(text)
        text = port <= 443 ? 65535 : port <= 1024 ? 443 : port - 1
    }
}
