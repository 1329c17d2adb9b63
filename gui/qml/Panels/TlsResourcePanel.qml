import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import TlsResourcesModel 1.0
import "../Parts"

// One protected resource. Those that a server has sent can only be read.
TWPanel {
    id: panel

    property TlsResourcesModel model
    property var item: null  // or null for a new one
    readonly property var stored: item || { name: "", host: "", remotePort: 443, type: TlsResourcesModel.ProxyResource,
                                            description: "", serverId: 0, hasStartPage: false, isFavorite: false }
    readonly property bool readOnly: stored.serverId !== 0
    readonly property bool isProxy: type.currentValue === TlsResourcesModel.ProxyResource
    readonly property string host: addressField.host
    readonly property bool isTaken: host && portField.text && !(host === stored.host && portField.port === stored.remotePort)
                                    && model.checkIfResourceIsAlreadyAdded(host, portField.port)
    readonly property var values: ({
        name: name.name, host: host, remotePort: portField.port, type: type.currentValue,
        description: description.text.trim(), serverId: 0, hasStartPage: startPage.checked, isFavorite: favorite.checked
    })
    readonly property bool hasChanges: !item || Object.keys(values).some(function(key) { return values[key] !== stored[key] })

    signal saved(var values)

    function edit(resource) {
        item = resource
        addressField.show(stored.host)
        name.text = stored.name === stored.host ? "" : stored.name
        portField.text = stored.remotePort
        type.currentIndex = stored.type === TlsResourcesModel.ProxyResource ? 0 : 1
        description.text = stored.description
        startPage.checked = stored.hasStartPage
        favorite.checked = stored.isFavorite
        open()
    }

    panelTitle: !item ? qsTr("Adding resource") : readOnly ? qsTr("View resource information")
                                                           : qsTr("Editing resource information")

    TWScrollArea {
        anchors { fill: parent; bottomMargin: footer.height }
        spacing: 12

        FormRow {
            text: qsTr("Name")
            controlWidth: 350
            NameField {
                id: name
                enabled: !readOnly
                address: panel.host
            }
        }
        FormRow {
            text: qsTr("Address")
            controlWidth: 350
            AddressField {
                id: addressField
                enabled: !readOnly
                isTaken: panel.isTaken
                takenMessage: qsTr("Resource with such address and port is already added")
            }
        }
        FormRow {
            text: qsTr("Port")
            controlWidth: 350
            PortField {
                id: portField
                lowest: isProxy ? 1 : 1024
                reserved: isProxy ? [80, 123, 6432, 15432, 18080] : [6432, 15432, 18080]
                enabled: !readOnly
                isError: enabled && (!activeFocus && !isValid || isTaken)
                errorMessage: isTaken ? "" : text ? qsTr("Port number %1 is not allowed").arg(text)
                                                  : qsTr("Port number can not be empty")
                infoMessage: isProxy ? qsTr("Value in range from 1 to 65535 (except 80, 123, 6432, 15432 and 18080)")
                                     : qsTr("Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443")
            }
        }
        FormRow {
            text: qsTr("Type")
            controlWidth: 350
            TWComboBox {
                id: type
                enabled: !item
                textRole: "text"
                valueRole: "value"
                model: [{ text: qsTr("Proxy"), value: TlsResourcesModel.ProxyResource },
                        { text: qsTr("Tunnel"), value: TlsResourcesModel.Tunnel }]
            }
        }
        FormRow {
            text: qsTr("Description")
            controlWidth: 350
            TWTextField {
                id: description
                enabled: !readOnly
                validator: RegExpValidator {
                    regExp: /(?!.{129})[a-zA-Zа-яА-ЯёЁ0-9"!#$'*,./=?[\]«»_-]+(\s[a-zA-Zа-яА-ЯёЁ0-9"!#$'*,./=?[\]«»_-]+)*/
                }
                onFocusChanged: if (!focus) text = text.trim()
            }
        }
        FormRow {
            visible: isProxy
            text: qsTr("Start page")
            controlWidth: 350
            TWSwitch {
                id: startPage
                type: TWSwitchType.Small
                enabled: !readOnly
            }
        }
        FormRow {
            visible: isProxy
            text: qsTr("Favorite")
            controlWidth: 350
            TWSwitch {
                id: favorite
                type: TWSwitchType.Small
                enabled: !readOnly
            }
        }
    }
    PanelFooter {
        id: footer
        firstButton {
            visible: !readOnly
            text: item ? qsTr("Save") : qsTr("Add")
            enabled: addressField.isValid && portField.isValid && hasChanges
        }
        secondButton.text: readOnly ? qsTr("Close") : qsTr("Cancel")
        onAccepted: {
            close()  // before what may take long: the next may be open by then
            saved(values)
        }
        onRejected: close()
    }
}
