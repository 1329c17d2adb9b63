import QtQuick 2.15
import twcomponents 2.0
import TlsResourcesModel 1.0

// The cell with the name of a resource: its icons tell whether it is a favourite, what kind it is, and
// when something is wrong with it.
Row {
    property bool isResource: true  // others have no icons
    property bool isFavorite: false
    property int type
    property string status: "good"

    readonly property bool isFaulty: status !== "good"

    spacing: 8

    TWIcon {
        anchors.verticalCenter: parent.verticalCenter
        visible: isResource && isFavorite
        name: "base-actions_favorite"
    }
    TWIcon {
        anchors.verticalCenter: parent.verticalCenter
        visible: isResource
        name: isFaulty ? "status_alert" : type === TlsResourcesModel.ProxyResource ? "connect_web" : "connect_tunnel"
        color: isFaulty ? ThemeState.currentTheme.error : ThemeState.currentTheme.muted
        toolTipText: isFaulty ? status : ""
    }
    TWText {
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width - x
        elide: Text.ElideRight
        text: customStyleData.value || ""
    }
}
