import QtQml 2.15

QtObject {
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

    function refresh() {}
    function save() { return 0 }
    function resetProxyPassword() { return true }
}
