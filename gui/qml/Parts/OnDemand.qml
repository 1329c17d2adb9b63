import QtQuick 2.15

// A panel or dialog that comes into being when it is opened for the first time.
Loader {
    default property Component content

    function load() {
        active = true
        return item
    }
    function open() { load().open() }
    function openToFull() { load().openToFull() }
    function hide() { if (item) item.hide() }

    active: false
    sourceComponent: content
}
