import QtQuick 2.15

// The dialogs that want an answer or have something to tell: one at a time, in front of the user.
QtObject {
    id: line

    property int question: 0  // the open one, as whoever asks numbers them
    property var waiting: []
    property var shown: null

    // Dialogs wait for as long as this is true: they would take what he types into another program.
    property var isUserElsewhere: function() { return false }

    signal dismissed(int question)

    // The question is 0 for what the screens say themselves. What is to follow when the dialog closes
    // without an answer may be left out.
    function add(dialog, properties, question, then) {
        waiting.push({ dialog: dialog, properties: properties || {}, question: question || 0, then: then })
        next()
    }
    function forget() { waiting = [] }

    function next() {
        if (!waiting.length || typing.running && waiting[0].question) return
        if (isUserElsewhere()) return typing.restart()
        if (shown) return bringForward()  // that one comes first
        while (!shown && waiting.length) {
            var first = waiting.shift()
            if (first.question && first.question !== line.question) continue
            if (first.dialog.load) first.dialog = first.dialog.load()
            shown = first
        }
        if (!shown) return
        shown.dialog.closed.connect(finish)
        for (var name in shown.properties) shown.dialog[name] = shown.properties[name]
        bringForward()
        shown.dialog.open()
    }

    // Windows come forward by themselves, all others with the window they lie in.
    function bringForward() {
        if (shown.dialog.raise) shown.dialog.raise()
        else mainWindow.activateAppWindow()
    }

    // A Connections object would hear the last dialog until all commands are over that began meanwhile.
    function finish() {
        var last = shown
        last.dialog.closed.disconnect(finish)
        shown = null
        if (!last.question || last.question === question) {
            if (last.then) last.then()
            else if (last.question) dismissed(last.question)
        }
        next()
    }

    Component.onDestruction: if (shown) shown.dialog.closed.disconnect(finish)
    onQuestionChanged: if (shown && shown.question && shown.question !== question) shown.dialog.close()

    // A question that comes in the middle of a word would take the rest of it, and the Return behind a password.
    readonly property Timer typing: Timer {
        interval: 700
        onTriggered: line.next()
    }
    readonly property Connections field: Connections {
        target: mainWindow.activeFocusItem
        ignoreUnknownSignals: true  // the keyboard may be anywhere
        function onTextEdited() { if (!line.shown) line.typing.restart() }
    }
    readonly property Connections window: Connections {
        target: mainWindow
        function onVisibleChanged() {
            if (!mainWindow.visible && line.shown && !line.shown.dialog.raise) line.shown.dialog.close()
        }
    }
}
