import QtQuick 2.15
import twcomponents 2.0

// Chooses a key storage and tells when it is another one, which it isn't just because rows move, or when
// the user chooses it once more.
TWComboBox {
    id: control

    property var path: null  // of the chosen one; null: none

    signal changed()

    function refresh() {
        var before = path
        storagesModel.refreshStoragesList()
        var row = before === null ? -1 : storagesModel.rowCount() - 1
        while (row >= 0 && String(storagesModel.getStoragePath(row)) !== before) --row
        currentIndex = row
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
}
