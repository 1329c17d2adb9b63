import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import ProxySettingsModel 1.0
import "../../Parts"
import "../../Parts/addresses.js" as Addresses

// The proxy through which gateways are reached.
SettingsTab {
    id: tab

    readonly property bool isExternal: external.checked
    readonly property var wrongField: [address, portField, exceptions, domain].find(function(field) {
        return field.isError
    })

    // While the system chooses the proxy, the other one is off but not forgotten.
    function read(name) { return name === "useExternalProxy" ? source[name] && !source.useSystemProxy : source[name] }
    function write(name, value) {
        if (name === "useSystemProxy" || !automatic.checked)
            source[name] = name === "proxyAddress" ? Addresses.hostOf(value) : value
    }
    function send() { return source.save() }

    source: ProxySettingsModel {}
    keepsUnsaved: true
    controls: ({
        useSystemProxy: automatic, useExternalProxy: external, proxyAddress: address, exceptions: exceptions,
        proxyPort: portField, proxyAuthType: method, useCurrentSessionCredentials: session, proxyLogin: login,
        proxyDomain: domain, proxyPassword: password
    })
    onStoredChanged: external.wasChecked = source.useExternalProxy
    spacing: 12

    TWSwitch {
        id: automatic

        property alias value: automatic.checked

        Layout.fillWidth: true
        text: qsTr("Detect proxy settings automatically")
        onToggled: {
            if (checked) external.wasChecked = external.checked
            external.checked = !checked && external.wasChecked
        }
    }
    TWSwitch {
        id: external

        property alias value: external.checked
        property bool wasChecked: false

        Layout.fillWidth: true
        enabled: !automatic.checked
        text: qsTr("Connect through an external proxy server")
    }
    ProxyRow {
        text: qsTr("Address")
        ProxyField {
            id: address
            enabled: isExternal
            isError: enabled && !Addresses.isHost(Addresses.hostOf(text))
            errorMessage: text.trim() ? qsTr("Value does not match required format") : qsTr("Address can not be empty")
            // Only its letters would read "httpproxy.example.ru3128".
            validator: RegExpValidator { regExp: /(?!.{65})(https?:\/\/)?[a-zA-Z0-9.-]+([:/?#].*)?/ }
        }
    }
    ProxyRow {
        text: qsTr("Port")
        PortField {
            id: portField

            property int value

            lowest: 1
            reserved: []
            enabled: isExternal
            isError: enabled && !isValid
            infoMessage: qsTr("Value in range from 1 to 65535")
            onValueChanged: if (value !== Number(text)) text = value || ""
            onTextChanged: value = Number(text)
        }
    }
    ProxyRow {
        text: qsTr("Exceptions")
        ProxyField {
            id: exceptions
            textFieldItem.maximumLength: 1024  // longer lists than can be typed are kept
            enabled: isExternal
            isError: enabled && text.trim() && !text.trim().split(";").every(function(address) {
                return address[0] !== "*" && Addresses.isHost(address.replace(/\*/g, "x"))
            })
            errorMessage: qsTr("Value does not match required format")
            infoMessage: qsTr("Addresses that are not connected through a proxy-server (separated by symbol \";\")")
            infoMessageVisible: true
            validator: RegExpValidator { regExp: /(?!.{65})[a-zA-Z0-9*.-]+(;[a-zA-Z0-9*.-]+)*/ }
        }
    }
    Group {
        Layout.topMargin: 12
        title: qsTr("Authentication")

        ProxyRow {
            text: qsTr("Authentication method")
            TWComboBox {
                id: method

                property alias value: method.currentIndex

                enabled: isExternal
                model: [qsTr("Automatic"), qsTr("No authentication"), "Basic", "NTLM", "Negotiate"]
            }
        }
        TWSwitch {
            id: session

            property alias value: session.checked

            Layout.fillWidth: true
            enabled: isExternal
            text: qsTr("Use the data of the current system user")
        }
        ProxyRow {
            text: qsTr("Domain")
            ProxyField {
                id: domain
                enabled: isExternal && !session.checked
                isError: enabled && text.trim() && !Addresses.isDomain(text.trim())
                errorMessage: qsTr("Value does not match required format")
                validator: RegExpValidator { regExp: /(?!.{65})([a-zA-Z0-9.-]+)/ }
            }
        }
        ProxyRow {
            text: qsTr("Account")
            ProxyField {
                id: login
                enabled: domain.enabled
            }
        }
        ProxyRow {
            text: qsTr("Password")
            ProxyField {
                id: password
                enabled: domain.enabled
                echoMode: TextInput.Password
            }
        }
        TWButton {
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Reset saved password")
            onClicked: {
                if (!source.resetProxyPassword())
                    return mainWindow.tell(qsTr("Error"), qsTr("Failed to delete password"))
                password.value = ""
                stored = Object.assign({}, stored, { proxyPassword: "" })
            }
        }
    }
}
