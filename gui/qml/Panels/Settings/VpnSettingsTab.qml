import QtQuick 2.15
import QmlExecutor 1.0
import "../../Parts"

// When tunnels open and close, and how they are encrypted.
SettingsTab {
    id: tab

    source: Executor
    controls: ({ autoConnect: connection, autoDisconnect: disconnection, useMagma: magma, useGrasshopper: grasshopper })

    Group {
        title: qsTr("Launch mode")
        Option {
            id: connection
            enabled: Executor.modifyEnableMode
            text: qsTr("Automatic connection to access server with default profile")
        }
    }
    Group {
        title: qsTr("Completion mode")
        Option {
            id: disconnection
            enabled: Executor.modifyEnableMode
            text: qsTr("Break all connections")
        }
    }
    Group {
        title: qsTr("Cipher suite parameters")
        Option { id: magma; enabled: !lockSettings; text: qsTr("Use cipher suite \"Magma\"") }
        Option { id: grasshopper; enabled: !lockSettings; text: qsTr("Use cipher suite \"Grasshopper\"") }
    }
    Lock { tab: tab }
}
