import QtQuick 2.15
import twcomponents 2.0
import EntropyModel 1.0
import MyDevice 1.0
import QmlExecutor 1.0

// Random numbers for the core, from the user's clicks on a moving target.
Item {
    function isGenerating() { return loader.item !== null && loader.item.isGenerating() }
    function cancel() { if (loader.item) loader.item.cancelEntropyGeneration() }

    Connections {
        target: Executor
        function onGetEntropy() {
            Qt.callLater(generate)
            if (!MyDevice.screenParamsValid)
                mainWindow.tell(qsTr("Warning"), qsTr("Failed to determine parameters of the display. "
                                                      + "Entropy collecting module may be displayed incorrectly"))
            mainWindow.ask(entropyProgressPopup, cancel)
        }
    }
    function generate() {
        loader.active = true
        loader.item.generateEntropy()
    }

    Connections {
        target: entropyProgressPopup.item
        function onFirstButtonClicked() { cancel() }
    }
    Timer {
        id: readyTimer

        property var seed

        interval: 100  // to see the bar full
        onTriggered: {
            Executor.entropyReady(seed)
            seed = undefined
        }
    }
    Loader {
        id: loader
        active: false
        sourceComponent: EntropyModel {
            onEntropyUpdate: entropyProgressPopup.load().progress = progress * 0.01
            onEntropyReady: {
                entropyProgressPopup.load().progress = 1
                readyTimer.seed = nextSeed
                readyTimer.start()
            }
            onEntropyFailed: {
                Executor.entropyFailed()
                mainWindow.tell(qsTr("Entropy generation failed"), qsTr("Failed to update entropy seed"))
            }
            onEntropyCanceled: Executor.entropyCanceled()
        }
    }
}
