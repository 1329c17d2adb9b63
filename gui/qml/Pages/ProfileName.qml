import QtQuick 2.15
import twcomponents 2.0
import Enums 1.0
import QmlExecutor 1.0

// The cell with a profile's name: its icon tells whether it is connected, or could be.
Item {
    readonly property string name: customStyleData.value
    readonly property bool isConnected: (Executor.connectionState === Enums.STATE_CONNECTED
                                         || Executor.connectionState === Enums.STATE_RECONNECTING)
                                        && Executor.currentConnection === name
    property int status: profilesModel.getProfileStatusByName(name)

    // States follow when the certificates have been checked.
    Connections {
        target: profilesModel
        function onProfilesChanged() { status = Qt.binding(() => profilesModel.getProfileStatusByName(name)) }
    }

    TWIcon {
        id: icon
        anchors.verticalCenter: parent.verticalCenter
        source: "qrc:/icons/icons_2.0/16x16/"
                + (status === Enums.STATE_INVALID_VALUE ? "base/base_no_filter.svg"
                 : status !== Enums.STATE_NOERROR ? "status/status_error_alt.svg"
                 : isConnected ? "connect/connect_connected.svg" : "connect/connect_disconnected.svg")
        color: status === Enums.STATE_INVALID_VALUE ? ThemeState.currentTheme.warning
             : status !== Enums.STATE_NOERROR ? ThemeState.currentTheme.error
             : isConnected ? ThemeState.currentTheme.good : ThemeState.currentTheme.text
    }
    TWText {
        anchors { left: icon.right; leftMargin: 8; right: parent.right; verticalCenter: parent.verticalCenter }
        elide: Text.ElideRight
        font.weight: isConnected ? Font.DemiBold : Font.Normal
        text: name
    }
}
