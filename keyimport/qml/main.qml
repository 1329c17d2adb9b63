import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import EntropyModel 1.0
import ImportKeyModel 1.0
import KeysStoragesModel 1.0
import MyDevice 1.0
import Product 1.0
import StoragesModel 1.0
import "Dialogs"
import "Panels"
import "Parts"
import "Shared"

// The key manager.
ProgramWindow {
    id: mainWindow

    // The selected key, with the name of its storage. Indexes change with every refresh.
    property var key: null

    function indexOf(key) {
        for (var row = 0; row < keysStoragesModel.rowCount(); ++row) {
            var storage = keysStoragesModel.index(row, 0)
            if (keysStoragesModel.getItem(storage).name !== key.storage) continue
            for (var place = 0; place < keysStoragesModel.rowCount(storage); ++place) {
                var index = keysStoragesModel.index(place, 0, storage), found = keysStoragesModel.getItem(index)
                if (found.keyId === key.keyId && found.name === key.name) return index
            }
        }
        return keysStoragesModel.index(-1, 0)
    }
    function keyAt(index) {
        var item = keysStoragesModel.getItem(index)
        if (item.type !== KeysStoragesModel.Key) return null
        return Object.assign(item, { storage: keysStoragesModel.getItem(index.parent).name })
    }

    // For below a question.
    function nameOf(key) { return "\n\n" + key.storage + "/" + key.name }

    dp: MyDevice.dp
    title: qsTr("Key container management – Kavrel Velt Client")
    colorTheme: importKeyModel.colorTheme
    about {
        productNameText: qsTr("Key container management\nKavrel Velt Client")
        versionText: importKeyModel.appVersion
        feedbackTextItem.text: "<a href=\"mail\">%1</a>".arg(Product.supportEmail)
        feedbackTextItem.onLinkActivated: importKeyModel.openMailClient(Product.supportEmail,
                                                                        qsTr("Technical support request"), "")
    }
    onClosing: {
        importKeyModel.rejectPassword()
        keysStoragesModel.rejectPkeyPassword()
        entropyModel.cancelEntropyGeneration()
    }

    StoragesModel {
        id: storagesModel
        onShowIButtonRequest: touchRequest.tell(text)
        onCloseIButtonRequest: touchRequest.hide()
    }
    KeysStoragesModel {
        id: keysStoragesModel
        onModelDataAboutToBeRefreshed: tree.selection.clear()
        onModelDataRefreshed: Qt.callLater(tree.unfold)
        onShowMessage: mainWindow.tell(qsTr("Information"), msgText)
        onRequirePkeyPassword: containerPasswordDialog.ask(keyName, remainingTries)
    }
    ImportKeyModel {
        id: importKeyModel
        onRequireKeyPassword: keyPasswordDialog.ask(keyName, tryCount)
        onStartEntropyGeneration: {
            if (!MyDevice.screenParamsValid)
                mainWindow.tell(qsTr("Warning"), qsTr("Failed to determine parameters of the display. "
                                                      + "Entropy collecting module may be displayed incorrectly"))
            mainWindow.ask(entropyDialog)
        }
        onKeyImported: mainWindow.tell(qsTr("Import key"), msg, importPanel.close)
        onImportFailed: mainWindow.tell(qsTr("Import key"), msg)
        onShowIButtonRequest: touchRequest.tell(msg)
        onCloseIButtonRequest: touchRequest.hide()
    }
    EntropyModel {
        id: entropyModel
        onEntropyUpdate: entropyDialog.progress = progress / 100
        onEntropyReady: {
            entropyDialog.progress = 1
            readyTimer.seed = nextSeed
            readyTimer.start()
        }
        onEntropyFailed: {
            entropyDialog.close()
            importKeyModel.entropyFailed()
            mainWindow.tell(qsTr("Entropy generation failed"), qsTr("Failed to update entropy seed"))
        }
        onEntropyCanceled: {
            entropyDialog.close()
            importKeyModel.entropyCanceled()
        }
    }
    Timer {
        id: readyTimer

        property var seed

        interval: 100  // to see the bar full
        onTriggered: {
            entropyDialog.close()
            importKeyModel.entropyReady(seed)
            seed = undefined
        }
    }

    TWScrollArea {
        anchors.fill: parent
        filled: true

        ProgramTask {
            Layout.fillWidth: true
            title: qsTr("Private key import")
            text: qsTr("You can place private key inside private key container")
            picture: "qrc:/images/veltkeyimport.ico"
            TWButton {
                type: TWButtonType.Simple
                text: qsTr("Import")
                onClicked: importPanel.open()
            }
        }
        TWText {
            type: TWTextType.Heading
            text: qsTr("Key containers")
        }
        TWToolBar {
            Layout.fillWidth: true
            spacing: 2

            TWTButton {
                text: qsTr("Info")
                iconItem.name: "status_information_alt"
                enabled: key !== null
                onClicked: infoPanel.show(key)
            }
            TWTButton {
                text: qsTr("Refresh")
                iconItem.name: "base-actions_refresh"
                onClicked: keysStoragesModel.refresh()
            }
            TWTButton {
                text: qsTr("Copy")
                iconItem.name: "base-actions_copy"
                enabled: key !== null
                onClicked: actionPanel.start(key, false)
            }
            TWTButton {
                text: qsTr("Move")
                iconItem.name: "direction_any"
                enabled: key !== null
                onClicked: actionPanel.start(key, true)
            }
            TWTButton {
                text: qsTr("Delete key")
                iconItem.name: "base-actions_delete"
                enabled: key !== null
                onClicked: {
                    var chosen = key, question = qsTr("Are you sure you want to delete the selected key?") + nameOf(chosen)
                    if (keysStoragesModel.isInUse(indexOf(chosen)))
                        question += "\n\n" + qsTr("A certificate uses this key. Without the key, you can't connect with that certificate")
                    mainWindow.confirmDeletion(qsTr("Confirmation"), question,
                                               function() { keysStoragesModel.removeKey(indexOf(chosen)) })
                }
            }
            TWDropDown {
                type: TWButtonType.Inline
                contentType: TWButtonContentType.IconOnly
                text: qsTr("Delete saved passwords")
                iconItem.name: "additional-actions_clear"
                menuWidth: 290
                menu: TWContextMenu {
                    TWContextMenuItem {
                        text: qsTr("Delete key saved password")
                        enabled: key !== null
                        onClicked: {
                            var chosen = key
                            mainWindow.confirmDeletion(text,
                                                       qsTr("Would you like to delete saved password for selected key?")
                                                       + nameOf(chosen),
                                                       function() { keysStoragesModel.deleteKeyPassword(indexOf(chosen)) })
                        }
                    }
                    TWContextMenuItem {
                        text: qsTr("Delete all saved passwords")
                        onClicked: mainWindow.confirmDeletion(text, qsTr("Would you like to delete all saved passwords?"),
                                                              keysStoragesModel.deleteAllKeyPasswords)
                    }
                }
            }
            SearchField {
                id: search
                Layout.fillWidth: true
                Layout.leftMargin: 6
            }
        }
        TWTreeView {
            id: tree

            function unfold() {
                for (var row = 0; row < keysStoragesModel.rowCount(); ++row) expand(keysStoragesModel.index(row, 0))
            }

            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.preferredHeight: 160  // in a low window, the page scrolls
            sourceModel: keysStoragesModel
            filterString: search.text
            headerVisible: false
            emptyDataText: qsTr("No Data")
            selection.onCurrentChanged: key = keyAt(current)
            onRowDoubleClick: if (keyAt(index)) infoPanel.show(keyAt(index))

            TWTreeViewColumn {
                role: "name"
                title: qsTr("Key containers")
                minimumWidth: 350
                textOf: function(name, cells) {
                    return cells[1] ? name + " – " + qsTr("keys are not listed without the PIN") : name
                }
            }
            TWTreeViewColumn { role: "isLocked"; visible: false }
        }
    }

    ImportPanel { id: importPanel }
    KeyActionPanel { id: actionPanel }
    KeyInfoPanel { id: infoPanel }

    EntropyDialog {
        id: entropyDialog
        onOpened: entropyModel.generateEntropy()
        onFirstButtonClicked: entropyModel.cancelEntropyGeneration()
    }
    KeyPasswordDialog {
        id: keyPasswordDialog
        onAccepted: importKeyModel.setPassword(passwordValue)
        onRefused: importKeyModel.rejectPassword()
    }
    KeyPasswordDialog {
        id: containerPasswordDialog
        onAccepted: keysStoragesModel.setPkeyPassword(passwordValue)
        onRefused: keysStoragesModel.rejectPkeyPassword()
    }
    TouchRequest { id: touchRequest }
}
