import QtQml 2.15

QtObject {
    enum ProtocolVersion { TLS1_0, TLS1_2, TLS1_0_OR_1_2 }

    property string defaultCertificateSubject: "Иванов Иван"
    property string defaultCertificateSerial: "7A0003E2"
    property bool validateCertificate: true
    property bool autoUpdate: true
    property int checkUpdatePeriod: 1
    property int timeoutConnection: 120
    property int protocolVersion: TlsSettingsModel.TLS1_0_OR_1_2
    property bool useMagma: false
    property bool useGrasshopper: true
    property bool simpleMode: false

    function refresh() {}
    function save() { return 0 }
}
