import QtQuick 2.15
import twcomponents 2.0

// How the creation of a certificate request has ended.
TWPopup {
    id: dialog

    property alias text: result.text
    property string requestPrintFilePath  // the folder of the printable form, if there is one

    signal finished()

    width: 550
    headerText: qsTr("Create a certificate request")
    contentType: TWPopupContentType.Custom
    firstButtonText: qsTr("Close")
    firstButtonType: TWButtonType.Regular
    onFirstButtonClicked: close()
    onClosed: finished()

    customContentItem: Column {
        spacing: 12

        TWText {
            id: result
            width: parent.width
            wrapMode: Text.Wrap
            text: qsTr("The certificate request has been successfully created")
        }
        TWButton {
            visible: requestPrintFilePath
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Open folder with printable form")
            onClicked: Qt.openUrlExternally("file://" + requestPrintFilePath.split("/").map(encodeURIComponent).join("/"))
        }
    }
}
