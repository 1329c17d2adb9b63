import QtQuick 2.15
import twcomponents 2.0

// Lets the user choose one of a profile's addresses.
TWPopup {
    id: dialog

    property var accessServersModel: []
    property alias accessServerIndex: servers.currentIndex

    headerText: qsTr("Establishing a connection")
    contentType: TWPopupContentType.Custom
    footerType: TWPopupFooterType.TwoButton
    firstButtonText: qsTr("Connect")
    secondButtonText: qsTr("Close")
    onAboutToShow: accessServerIndex = 0

    customContentItem: Column {
        spacing: 20

        TWText {
            width: parent.width
            wrapMode: Text.Wrap
            text: qsTr("The profile contains several servers to connect. Please select the one you want:")
        }
        TWComboBox {
            id: servers
            width: parent.width
            model: dialog.accessServersModel
            Accessible.name: qsTr("Server")
            onReturnPressed: dialog.firstButtonClicked()
        }
    }
}
