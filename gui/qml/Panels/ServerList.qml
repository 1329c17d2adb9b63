import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Parts"

// The gateways' addresses in the profile editor, in the order in which they are tried.
ColumnLayout {
    id: list

    property int profileIndex
    property int protocol  // of all addresses
    readonly property ListModel model: ListModel {}
    readonly property int selectedRow: table.selectionSource.count ? table.selectionSource.selection()[0] : -1
    property string firstAddress  // names a profile that has no name

    function load() {
        var profile = profilesModel.get(profileIndex)
        model.clear()
        profile.connections.forEach(function(connection) {
            model.append(Object.assign({}, connection, {
                priority: model.count, port: protocol === Executor.TCP ? connection.tcpPort : connection.udpPort }))
        })
        update()
    }
    function update() { firstAddress = model.count ? model.get(0).address : "" }

    function store(row) {
        var server = model.get(row)
        profilesModel.setConnectionParams(profileIndex, server.connectionName, server.address, String(server.port),
                                          server.protocol, server.note)
    }
    function changeProtocol() {
        var byTcp = protocol === Executor.TCP
        for (var row = 0; row < model.count; ++row) {
            var server = model.get(row)
            model.set(row, { port: byTcp ? server.tcpPort : server.udpPort, protocol: protocol })
            store(row)
        }
    }

    function move(row, by) {
        if (by < 0) profilesModel.upConnection(profileIndex, row)
        else profilesModel.downConnection(profileIndex, row)
        load()
        table.selectionSource.select(row + by)
    }
    function remove(row) {
        profilesModel.removeConnection(profileIndex, model.get(row).connectionName)
        model.remove(row)
        update()
    }
    function edit(row) {
        serverPanel.connectionIndex = row
        serverPanel.open()
    }

    spacing: 8

    TWText {
        type: TWTextType.Small
        text: qsTr("Access server addresses")
    }
    TWToolBar {
        Layout.fillWidth: true
        spacing: 2

        TWButton {
            type: TWButtonType.Accent
            contentType: TWButtonContentType.IconRight
            size: SizeTypes.XSmall
            text: qsTr("Add")
            iconItem.name: "base-actions_add"
            enabled: model.count < 50
            onClicked: edit(-1)
        }
        TWTButton {
            text: qsTr("Change")
            iconItem.name: "base-actions_edit"
            enabled: selectedRow >= 0
            onClicked: edit(selectedRow)
        }
        TWTButton {
            text: qsTr("Delete")
            iconItem.name: "base-actions_delete"
            enabled: selectedRow >= 0
            onClicked: {
                var row = selectedRow
                mainWindow.confirmDeletion(qsTr("Removing an access server"),
                                           qsTr("Are you sure you want to delete the selected access server?")
                                           + "\n\n" + model.get(row).address,
                                           function() { list.remove(row) })
            }
        }
        SearchField {
            id: search
            Layout.fillWidth: true
        }
        TWTButton {
            text: qsTr("Down")
            iconItem.source: "qrc:/icons/icons_2.0/16x16/display/display_line-down.svg"
            enabled: selectedRow >= 0 && selectedRow < model.count - 1
            onClicked: move(selectedRow, 1)
        }
        TWTButton {
            text: qsTr("Up")
            iconItem.source: "qrc:/icons/icons_2.0/16x16/display/display_line-up.svg"
            enabled: selectedRow > 0
            onClicked: move(selectedRow, -1)
        }
    }
    TWTableView {
        id: table
        Layout.fillWidth: true
        Layout.fillHeight: true
        Layout.preferredHeight: 128
        Layout.maximumHeight: 32 * Math.max(4, model.count + 1) + 2
        sourceModel: list.model
        filterString: search.text
        sortIndicatorColumn: -1
        emptyDataText: search.text ? qsTr("Server address not found") : qsTr("No Data")
        onRowDoubleClick: edit(rowInModel)

        TWTableViewColumn { role: "priority"; visible: false }
        TWTableViewColumn { role: "address"; title: qsTr("Address"); width: 230 }
        TWTableViewColumn { role: "port"; title: qsTr("Port"); width: 80 }
        TWTableViewColumn { role: "note"; title: qsTr("Note"); minimumWidth: 150 }
    }
    Item { Layout.fillHeight: true }

    ServerPanel {
        id: serverPanel
        servers: list
    }
}
