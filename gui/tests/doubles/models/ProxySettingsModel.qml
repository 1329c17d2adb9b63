import QtQml 2.15

QtObject {
    id: model

    enum ProxyAuthType { AUTOMATIC, NO_AUTHENTICATION, BASIC, NTLM, NEGOTIATE }

    property bool useExternalProxy: true
    property bool useSystemProxy: false
    property string proxyAddress: "proxy.example.ru"
    property int proxyPort: 3128
    property string exceptions: "intra.example.ru;10.0.0.1"
    property int proxyAuthType: ProxySettingsModel.BASIC
    property bool useCurrentSessionCredentials: false
    property string proxyDomain
    property string proxyLogin: "ivanov"
    property string proxyPassword: "secret"

    property int result: 0  // of saving

    property var file: ({})  // what is stored
    function refresh() { for (var name in file) model[name] = file[name] }
    function save() { return result }
    function resetProxyPassword() { return true }
}
