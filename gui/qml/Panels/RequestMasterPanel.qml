import QtQuick 2.15
import twcomponents 2.0
import MyDevice 1.0
import QmlExecutor 1.0
import RequestModel 1.0
import "../Dialogs"
import "../Parts"
import "Request"

// Makes a new key and the request for its certificate.
Wizard {
    id: master

    enum Step { Provider, Subject, Usage, Container, Check }

    // Each of these asks what is left to ask, and then leads on.
    function leaveContainerStep() {
        var files = container.existingFiles()
        if (!files.length) return unlockStorage()
        mainWindow.confirmLoss(qsTr("Attention"),
                               (files.length > 1 ? qsTr("The following files will be overwritten:")
                                                 : qsTr("The following file will be overwritten:")) + "\n" + files.join("\n"),
                               qsTr("Continue"), unlockStorage)
    }
    function unlockStorage() {
        if (container.isPinRequired) pinDialog.ask(container.storage)
        else review()
    }
    function review(pin) {
        container.save(pin)
        check.dataCheckModel = subject.prepareForDataCheck().concat(provider.prepareForDataCheck(),
                                                                    container.prepareForDataCheck())
        goOn()
    }

    function collectEntropy() {
        if (!MyDevice.screenParamsValid)
            mainWindow.tell(qsTr("Warning"), qsTr("Failed to determine parameters of the display. "
                                                  + "Entropy collecting module may be displayed incorrectly"))
        mainWindow.present(entropyDialog)
    }

    // The model may have a second message at once, which says more.
    function showResult() { mainWindow.present(finishDialog) }

    panelTitle: qsTr("Certificate request form wizard")
    steps: [qsTr("Cryptographic provider"), qsTr("Certificate parameters"),
            provider.isExtentedKeyUsage ? qsTr("Key parameters") : "", qsTr("Request file and key container"),
            qsTr("Data validation")]
    lastButtonText: qsTr("Create")
    cancelHeader: qsTr("Certificate request cancellation")
    cancelText: qsTr("Are you sure want to cancel certificate request creation?")
    isReady: step === RequestMasterPanel.Subject ? subject.isValid
           : step === RequestMasterPanel.Container ? container.isValid : true
    onAccepted: {
        switch (step) {
        case RequestMasterPanel.Provider:
            provider.save()
            return goOn()
        case RequestMasterPanel.Subject:
            subject.save()
            if (!provider.isExtentedKeyUsage) container.startup()
            return goOn()
        case RequestMasterPanel.Usage:
            usage.save()
            container.startup()
            return goOn()
        case RequestMasterPanel.Container:
            return leaveContainerStep()
        case RequestMasterPanel.Check:
            return collectEntropy()
        }
    }
    onOpenedChanged: {
        if (!opened) return
        provider.propose()
        storagesModel.asyncRefresh()  // a disk may have been plugged in since
    }
    onEnded: {
        check.dataCheckModel = []
        provider.clear()
        subject.clear()
        container.clear()
        usage.clear()
    }

    RequestModel {
        id: requestModel
        onEntropyUpdate: entropyDialog.progress = progress * 0.01
        onEntropyReady: {
            entropyDialog.progress = 1
            readyTimer.start()
        }
        onEntropyFailed: {
            entropyDialog.close()
            mainWindow.tell(qsTr("Entropy generation failed"), qsTr("Failed to update entropy seed"))
        }
        onMessage: {
            finishDialog.text = text
            finishDialog.requestPrintFilePath = printableForm ? printableFormName.replace(/\/[^/]*$/, "") : ""
            Qt.callLater(showResult)
        }
    }
    Timer {
        id: readyTimer
        interval: 100  // to see the bar full
        onTriggered: {
            entropyDialog.close()
            mainWindow.present(passwordDialog)
        }
    }
    Connections {
        target: provider
        function onIsExtentedKeyUsageChanged() { if (!provider.isExtentedKeyUsage) usage.clear() }
    }

    CryptoVendorTab { id: provider }
    CertificateParamertersTab { id: subject }
    ExtendedKeyAssignmentTab { id: usage }
    KeyContainerTab { id: container }
    DataCheckTab { id: check }

    PinDialog {
        id: pinDialog
        onUnlocked: review(pin)
    }
    EntropyDialog {
        id: entropyDialog
        onOpened: requestModel.generateEntropy()
        onFirstButtonClicked: close()
        onClosed: if (requestModel.isGenerating()) requestModel.cancelEntropyGeneration()
    }
    CustomPasswordDialog {
        id: passwordDialog
        headerText: qsTr("Key container password")
        passwordOwnerVisible: false
        storePassRowVisible: false
        onAccepted: {
            requestModel.keyPassword = passwordValue
            close()
        }
        onRejected: close()
    }
    RequestFinishDialog {
        id: finishDialog
        onFinished: {
            if (requestModel.isMade()) master.close()
            else requestModel.resetKeyPassword()  // what was filled in stays for another try
            storagesModel.asyncRefresh()
        }
    }
}
