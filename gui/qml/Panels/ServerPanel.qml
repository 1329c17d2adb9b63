import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Parts"

// One address of a gateway.
TWPanel {
    property Item servers  // the list it belongs to
    property int connectionIndex: -1  // of the address, or -1 for a new one
    readonly property bool isNew: connectionIndex < 0

    function generateConnectionName(length) {
        var characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789", name = "Connection_"
        while (length--) name += characters[Math.floor(Math.random() * characters.length)]
        return name
    }

    function load() {
        var server = isNew ? { address: "", note: "",
                               port: servers.protocol === Executor.UDP ? Executor.UDPPort : Executor.TCPPort }
                           : servers.model.get(connectionIndex)
        address.show(server.address)
        port.text = server.port
        note.text = server.note
        address.forceActiveFocus()
    }

    function isTaken(address, port) {
        for (var row = 0; row < servers.model.count; ++row) {
            var other = servers.model.get(row)
            if (row !== connectionIndex && other.address === address && other.port === port) return true
        }
        return false
    }

    function save() {
        var server = { address: address.host, port: port.port, note: note.text.trim() }
        if (isTaken(server.address, server.port))
            return mainWindow.tell(qsTr("Information"), qsTr("The server with the specified parameters has already been added!"))
        server.protocol = servers.protocol
        server[server.protocol === Executor.UDP ? "udpPort" : "tcpPort"] = server.port
        if (isNew) {
            server = Object.assign({ priority: servers.model.count, connectionName: generateConnectionName(5),
                                     udpPort: Executor.UDPPort, tcpPort: Executor.TCPPort }, server)
            profilesModel.addConnection(servers.profileIndex, server.connectionName, server.address, String(server.port),
                                        server.protocol, server.note)
            servers.model.append(server)
        } else {
            servers.model.set(connectionIndex, server)
            servers.store(connectionIndex)
        }
        servers.update()
        close()
    }

    panelTitle: isNew ? qsTr("Adding access server address") : qsTr("Editing the access server address")
    panelOpenedWidth: 450
    onOpenedChanged: if (opened) load()

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        spacing: 8

        FormRow {
            text: qsTr("Address")
            controlWidth: 290
            AddressField {
                id: address
                longest: 128
            }
        }
        FormRow {
            text: qsTr("Port")
            controlWidth: 290
            PortField { id: port }
        }
        FormRow {
            Layout.topMargin: 8
            text: qsTr("Note")
            controlWidth: 290
            TWTextField {
                id: note
                validator: RegExpValidator { regExp: /[a-zA-Zа-яА-ЯёЁ0-9\s"!#$'*,./=?[\]«»_|-]{0,1024}/ }
                onFocusChanged: if (!focus) text = text.trim()
            }
        }
    }
    PanelFooter {
        firstButton {
            text: isNew ? qsTr("Add") : qsTr("Save")
            enabled: address.isValid && port.isValid
        }
        onAccepted: save()
        onRejected: close()
    }
}
