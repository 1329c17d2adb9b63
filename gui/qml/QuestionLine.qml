import QtQml 2.15
import QmlExecutor 1.0

// The dialogs that want an answer or have something to tell, one at a time.
QtObject {
    id: line

    property var waiting: []
    property var shown: null

    // The question is the controller's number for it, or 0 for a message.
    function add(dialog, properties, question, reject) {
        waiting.push({ dialog: dialog, properties: properties || {}, question: question, reject: reject })
        if (shown) bringForward()
        else next()
    }

    function next() {
        while (!shown && waiting.length) {
            var first = waiting.shift()
            if (first.question === 0 || first.question === Executor.question) shown = first
        }
        if (!shown) return
        for (var name in shown.properties) shown.dialog[name] = shown.properties[name]
        shown.dialog.closed.connect(finish)
        bringForward()
        shown.dialog.open()
    }

    function bringForward() {
        if (!shown.dialog.raise) return mainWindow.activateAppWindow()
        shown.dialog.raise()
        shown.dialog.requestActivate()
    }

    function finish() {
        var last = shown
        shown = null
        last.dialog.closed.disconnect(finish)
        if (last.question && last.question === Executor.question) {
            if (last.reject) last.reject()
            Executor.dismissQuestion(last.question)
        }
        next()
    }

    readonly property Connections answers: Connections {
        target: Executor
        function onQuestionChanged(question) {
            if (line.shown && line.shown.question && line.shown.question !== question) line.shown.dialog.close()
        }
    }
}
