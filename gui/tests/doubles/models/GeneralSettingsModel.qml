import QtQml 2.15

QtObject {
    property int keysWarningExpirationDays: 14
    property int certWarningExpirationDays: 14
    property bool certAskForAdding: true
    property bool certCheckAgainstCrl: true
    property int crlAllowedExpirationDays: 0
    property bool crlAutoUpdate: true
    property int crlUpdatePeriod: 12

    property int result: 0  // of saving

    function refresh() { certWarningExpirationDays = 14 }
    function onSave() { return result }
}
