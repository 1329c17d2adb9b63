import QtQml.Models 2.15

// The key containers of one storage.
ListModel {
    id: list

    property string pin  // of that storage

    // False: the storage cannot be read.
    function read(storage, pin) {
        clear()
        list.pin = pin || ""
        if (storage < 0) return true
        var keys = storagesModel.getKeyList(storage, list.pin)
        if (keys[0] === -1) return false
        keys.forEach(function(key) { append({ keyName: key.name, keyIndex: key.index }) })
        return true
    }
}
