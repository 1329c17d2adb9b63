import "../Dialogs"

PinDialog {
    headerText: qsTr("Enter PIN to get access to key storage")
}
