import QtQml.Models 2.15

// The key containers of one storage.
ListModel {
    // False: the storage cannot be read.
    function read(storage, pin) {
        clear()
        if (storage < 0) return true
        var keys = storagesModel.getKeyList(storage, pin || "")
        if (keys[0] === -1) return false
        keys.forEach(function(key) { append({ keyName: key.name, keyIndex: key.index }) })
        return true
    }
}
