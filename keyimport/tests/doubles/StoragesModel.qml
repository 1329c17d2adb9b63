import QtQuick 2.15

ListModel {
    enum StorageType { USB_FLASH, RUTOKEN, FS, IBUTTON, DEFAULT, JACARTA, ESMART, RUTOKEN_P11 }

    property string pin
    property int keyindex: -1
    property bool importedKeys: false

    signal showIButtonRequest(string text)
    signal closeIButtonRequest()

    property var all: [
        { text: "System", path: "", kstype: StoragesModel.FS, keys: [] },
        { text: "Rutoken 0821", path: "821", kstype: StoragesModel.RUTOKEN, keys: ["romashka"] },
        { text: "KINGSTON", path: "/media/kingston", kstype: StoragesModel.USB_FLASH, keys: ["ivanov", "Отдел №5"] }
    ]
    property var storages: importedKeys ? all.slice(1) : all

    function refreshStoragesList() {
        clear()
        storages.forEach(storage => append({ text: storage.text, kstype: storage.kstype }))
    }
    function isPinRequired(row) { return !!storages[row] && storages[row].kstype === StoragesModel.RUTOKEN }
    function tryPin(row, text) { return text === "12345678" ? "" : qsTranslate("StoragesList", "Wrong PIN, or the token is locked") }
    function get(row, keys) {
        var storage = storages[row]
        if (!storage || keys && storage.kstype === StoragesModel.RUTOKEN && !pin) return {}
        var record = { mount_point: storage.path, kstype: storage.kstype, printable_name: storage.text, pin: pin,
                       keys_list: keys ? storage.keys : [] }
        if (keys && storage.keys[keyindex])
            Object.assign(record, { key_name: storage.keys[keyindex], key_path: storage.path + "/" + storage.keys[keyindex] })
        return record
    }

    onStoragesChanged: refreshStoragesList()
}
