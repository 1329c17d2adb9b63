import QtQml 2.15

QtObject {
    property int colorTheme: 0
    readonly property string appVersion: "1.0"

    signal requireKeyPassword(string keyName, int tryCount)
    signal startEntropyGeneration()
    signal keyImported(string msg)
    signal importFailed(string msg)
    signal showIButtonRequest(string msg)
    signal closeIButtonRequest()

    property string calls

    function takeCalls() { var before = calls; calls = ""; return before }

    function importKey() {
        calls += "importKey" + JSON.stringify(Array.prototype.slice.call(arguments)) + "\n"
        requireKeyPassword("ivanov", 5)
    }
    // The first is always wrong.
    function setPassword(password) {
        calls += "setPassword(" + password + ")\n"
        if (password === "wrong") requireKeyPassword("ivanov", 4)
        else startEntropyGeneration()
    }
    function rejectPassword() { calls += "rejectPassword()\n" }
    function entropyReady(seed) { keyImported("Key successfully imported") }
    function entropyCanceled() { importFailed("Operation terminated by user") }
    function entropyFailed() {}
    function openMailClient() {}
}
