import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0

// Some of the settings. The controls hold copies of what their source has, until they are saved.
TWScrollArea {
    id: tab

    property QtObject source
    property var controls: ({})  // by the source's property; what they hold is their value
    property var stored: ({})    // what the source had
    property bool lockSettings: true  // those that only an administrator may change
    property bool keepsUnsaved: false  // what couldn't be saved stays, to be tried again
    readonly property bool hasChanges: Object.keys(controls).some(isChanged)

    function isChanged(name) { return name in stored && controls[name].value !== stored[name] }

    function read(name) { return source[name] }
    function write(name, value) { source[name] = value }
    // Hands over what was written. Answers 0, or the code of the failure.
    function send() { return 0 }

    // Shows what others have changed meanwhile, but keeps what was edited here.
    function refresh() {
        if (source.refresh) source.refresh()
        var found = {}
        for (var name in controls) {
            found[name] = tab.read(name)
            if (!isChanged(name)) controls[name].value = found[name]
        }
        stored = found
    }

    function resetSettings() {
        lockSettings = true
        stored = {}
        refresh()
    }

    function saveSettings() {
        lockSettings = true
        if (!hasChanges) return 0
        for (var name in controls) tab.write(name, controls[name].value)
        var result = tab.send()
        if (result && keepsUnsaved) refresh()
        else resetSettings()
        return result
    }

    spacing: 24

    Connections {
        target: Executor
        function onImportSettingsFinished() { resetSettings() }
    }
}
