import QtQuick 2.15
import QmlExecutor 1.0
import "../../Parts"

// How the program behaves.
SettingsTab {
    source: Executor
    controls: ({ minimizeOnStart: minimized, autoStart: atStart, confirmConnectionReset: confirmation })

    Group {
        title: qsTr("Launch mode")
        Option { id: atStart; text: qsTr("At system start") }
        Option { id: minimized; text: qsTr("Minimize to system tray at startup") }
    }
    Group {
        title: qsTr("Confirmation")
        Option { id: confirmation; text: qsTr("Confirm reset connections") }
    }
}
