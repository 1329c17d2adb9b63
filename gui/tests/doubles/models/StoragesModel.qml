import QtQuick 2.15

ListModel {
    enum StorageType { USB_FLASH, RUTOKEN, FS, IBUTTON, DEFAULT, JACARTA, ESMART, RUTOKEN_P11, SEED_FS, TLS_CA, TLS_RES }

    property string pin
    property string keypassword
    property int keyindex: -1
    property bool importedKeys: false

    signal showIButtonRequest(string text)
    signal closeIButtonRequest()

    property string rightPin: "12345678"
    property string rightPassword: "Secret1!"
    property var storages: [
        { text: qsTr("System"), path: "", kstype: StoragesModel.FS, keys: ["ivanov", "Отдел №5"] },
        { text: "KINGSTON", path: "/media/kingston", kstype: StoragesModel.USB_FLASH, keys: ["petrov"] },
        { text: "Rutoken 0821", path: "821", kstype: StoragesModel.RUTOKEN_P11, keys: ["romashka", "director"] },
        { text: "JaCarta 17", path: "17", kstype: StoragesModel.JACARTA, keys: [] }
    ]

    function refreshStoragesList() {
        clear()
        storages.forEach(storage => insert(count, { text: storage.text, kstype: storage.kstype }))
        modelReset()  // as the real one does
    }
    function refresh() { refreshStoragesList() }
    function asyncRefresh() { Qt.callLater(refreshStoragesList) }

    function get(row, keys) {
        var storage = storages[row]
        return storage ? { mount_point: storage.path, kstype: storage.kstype, printable_name: storage.text, pin: pin,
                           keypassword: keypassword, keys_list: keys ? storage.keys : [] } : {}
    }
    function getStoragePath(row) { return storages[row] ? storages[row].path : "" }
    function getStorageType(row) { return storages[row] ? storages[row].kstype : -1 }
    function isUsbStorage(row) { return getStorageType(row) === StoragesModel.USB_FLASH }
    function isPinRequired(row) {
        return [StoragesModel.RUTOKEN, StoragesModel.JACARTA, StoragesModel.ESMART, StoragesModel.RUTOKEN_P11]
            .includes(getStorageType(row))
    }
    function tryPin(row, text) { return text === rightPin ? "" : qsTranslate("StoragesList", "Wrong PIN, or the token is locked") }
    function getKeyList(row, pin) {
        if (!storages[row] || isPinRequired(row) && pin !== rightPin) return [-1]
        return storages[row].keys.map((name, i) => ({ index: i, name: name, proto: 4 }))
    }
    function checkKeyPassword(row, pin, certificate, key, password, protocol) {
        return password === rightPassword ? 0 : -1086
    }
}
