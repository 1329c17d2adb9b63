import QtQml 2.15

QtObject {
    id: model

    property int keysWarningExpirationDays: 14
    property int certWarningExpirationDays: 14
    property bool certAskForAdding: true
    property bool certCheckAgainstCrl: true
    property int crlAllowedExpirationDays: 0
    property bool crlAutoUpdate: true
    property int crlUpdatePeriod: 12

    property int result: 0  // of saving

    property var file: ({})  // what others have written
    function refresh() { for (var name in file) model[name] = file[name] }
    function onSave() { return result }
}
