import QtQuick 2.15
import QmlExecutor 1.0
import StoragesModel 1.0
import "CertImport"
import "../Parts"

// Imports a user certificate together with its private key. The model tells how it went.
Wizard {
    id: master

    property alias certificatePath: certificate.certificatePath
    property var certificateModel

    // Closes first, which forgets what was chosen: the import has questions of its own.
    function importKeyPair() {
        var certificate = certificatePath
        if (key.source === KeyContainerSelectionTab.FileSystem) {
            var file = key.keyPath
            close()
            certificateModel.appendKeyPair("", file, "", certificate, StoragesModel.FS, Executor.K4PROTO)
        } else {
            var storage = storagesModel.get(key.storage, false)
            var container = key.getSelectedKey()
            close()
            certificateModel.appendCertWithKeyMatching(
                certificate, storage.mount_point, container.keyIndex, container.keyName, container.pin, storage.kstype,
                Executor.guessProtocolVersionForKey(storage.mount_point, storage.kstype, container.pin,
                                                    container.keyIndex))
        }
    }

    panelTitle: qsTr("Certificate import")
    steps: [qsTr("Certificate"), qsTr("Key container")]
    lastButtonText: qsTr("Import")
    cancelHeader: qsTr("Certificate import cancellation")
    cancelText: qsTr("Are you sure want to cancel certificate import?")
    isReady: step === 0 ? certificate.isValid : key.isValid
    onAccepted: step === 0 ? goOn() : importKeyPair()
    onOpenedChanged: if (opened) storagesModel.asyncRefresh()  // a disk may have been plugged in since
    onEnded: {
        certificate.clear()
        key.clear()
    }

    CertificateSelectionTab { id: certificate }
    KeyContainerSelectionTab {
        id: key
        certificatePath: certificate.certificatePath
    }
}
