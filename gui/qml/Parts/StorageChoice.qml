import QtQuick 2.15
import twcomponents 2.0

// Chooses a key storage. It stays chosen wherever its row moves, and changed tells when its keys have to be
// listed: it is another one, or was chosen or looked for once more.
TWComboBox {
    id: control

    property var path: null  // of the chosen one; null: none

    signal changed()

    function refresh() {
        storagesModel.refreshStoragesList()
        if (currentIndex >= 0) changed()
    }

    function follow() {
        var now = currentIndex < 0 ? null : String(storagesModel.getStoragePath(currentIndex))
        if (now === path) return
        path = now
        changed()
    }

    model: storagesModel
    textRole: "text"
    currentIndex: -1
    onCurrentIndexChanged: Qt.callLater(follow)
    onActivated: if (String(storagesModel.getStoragePath(index)) === path) changed()

    Connections {
        target: storagesModel
        function onModelReset() {
            var row = path === null ? -1 : storagesModel.rowCount() - 1
            while (row >= 0 && String(storagesModel.getStoragePath(row)) !== path) --row
            currentIndex = row
        }
    }
}
