import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import StoragesModel 1.0
import "../Parts"

// Which key belongs to a certificate that came with other settings.
TWPopup {
    id: dialog

    property string commonName

    function importWithKey() {
        var question = Executor.question
        var storage = storagesModel.get(storages.currentIndex, false)
        var version = Executor.guessProtocolVersionForKey(storage.mount_point, storage.kstype, keys.pin,
                                                          keyChoice.currentValue)
        if (Executor.question !== question) return  // that took its time
        Executor.onKeyBindingAnswerGiven(storage.mount_point, keyChoice.currentValue, keyChoice.currentText, keys.pin,
                                         storage.kstype, version)
    }

    width: 640
    headerText: qsTr("Certificate import")
    contentType: TWPopupContentType.Custom
    footerType: TWPopupFooterType.TwoButton
    firstButtonText: qsTr("Import")
    firstButtonEnabled: keyChoice.currentIndex >= 0
    onFirstButtonClicked: importWithKey()
    onSecondButtonClicked: leaving.open()
    onOpened: if (!storagesModel.rowCount()) storages.refresh()
    onClosed: {
        storages.currentIndex = -1
        leaving.close()
        failure.close()
        pinDialog.close()
    }

    KeyList { id: keys }

    customContentItem: ColumnLayout {
        spacing: 12

        FormRow {
            text: qsTr("Certificate")
            controlWidth: 420
            TWText {
                topPadding: 6
                wrapMode: Text.Wrap
                text: dialog.commonName
            }
        }
        FormRow {
            text: qsTr("Storage")
            controlWidth: 420
            StorageChoice {
                id: storages
                placeholderText: qsTr("Select key storage")
                onChanged: {
                    keyChoice.currentIndex = -1
                    if (!keys.show(currentIndex, pinDialog)) failure.open()
                }
            }
        }
        TWButton {
            Layout.alignment: Qt.AlignRight
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Refresh")
            onClicked: storages.refresh()
        }
        FormRow {
            text: qsTr("Key container")
            controlWidth: 420
            TWComboBox {
                id: keyChoice
                model: keys
                textRole: "keyName"
                valueRole: "keyIndex"
                currentIndex: -1
            }
        }
    }

    PinDialog {
        id: pinDialog
        onUnlocked: if (!keys.read(storage, pin)) failure.open()
    }
    TWPopup {
        id: failure
        headerText: qsTr("Error")
        contentText: qsTr("Failed to get list of key containers")
        firstButtonText: qsTr("Close")
        firstButtonType: TWButtonType.Regular
        onFirstButtonClicked: close()
    }
    TWPopup {
        id: leaving
        width: 640
        headerText: qsTr("Warning")
        contentText: qsTr("Certificate will not be imported. You can import certificate manually later. Continue?")
        footerType: TWPopupFooterType.Custom
        onEscaped: close()

        customFooter: Item {
            implicitHeight: ThemeState.currentTheme.popupFooterHeight

            RowLayout {
                anchors { fill: parent; leftMargin: 24; rightMargin: 24 }
                spacing: 8

                TWButton {
                    Layout.fillWidth: true
                    Layout.preferredWidth: 1
                    type: TWButtonType.Accent
                    text: qsTr("Return to import")
                    onClicked: leaving.close()
                }
                TWButton {
                    Layout.fillWidth: true
                    Layout.preferredWidth: 1
                    text: qsTr("Confirm")
                    onClicked: Executor.onKeyBindingAnswerGiven("", -1, "", "", StoragesModel.FS, Executor.K4PROTO)
                }
                TWButton {
                    Layout.fillWidth: true
                    Layout.preferredWidth: 1
                    text: qsTr("Stop import")
                    onClicked: Executor.onStopSettingsImport()
                }
            }
        }
    }
}
