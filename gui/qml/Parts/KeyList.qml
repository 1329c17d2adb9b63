import QtQml.Models 2.15

// The key containers of one storage, and the PIN that opens it.
ListModel {
    property var path: null  // of the storage; null: none
    property string pin

    // Lists those of the storage in that row. The dialog asks for the PIN of a token, unless it is known.
    // False: the storage cannot be read.
    function show(row, pinDialog) {
        var next = row < 0 ? null : String(storagesModel.getStoragePath(row))
        if (next !== path) pin = ""
        path = next
        clear()
        if (row < 0) return true
        if (!storagesModel.isPinRequired(row)) return read(row, "")
        if (!pin || !read(row, pin)) pinDialog.ask(row)
        return true
    }
    function read(row, typed) {
        var wanted = path
        var keys = storagesModel.getKeyList(row, typed)
        if (path !== wanted) return true  // that took its time
        var isOpen = keys[0] !== -1
        pin = isOpen ? typed : ""  // tokens count wrong ones
        if (isOpen) keys.forEach(function(key) { append({ keyName: key.name, keyIndex: key.index }) })
        return isOpen
    }
}
