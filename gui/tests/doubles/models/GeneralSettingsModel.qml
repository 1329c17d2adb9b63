import QtQml 2.15

QtObject {
    function refresh() {}
    function save() { return 0 }
}
