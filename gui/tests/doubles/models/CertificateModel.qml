import QtQuick 2.15

ListModel {
    enum CertType { USER, AS, CA }

    property int type: CertificateModel.USER
    property bool check_on_crl: false

    signal showMessage(string messageTitle, string message)
    signal certificateSuccessfullyAdded()

    property var certificates: [
        { index: "0", name: "Иванов Иван", key: "System/ivanov" },
        { index: "3", name: "Petrov Petr", key: "" },
        { index: "a", name: "ООО «Ромашка»", key: "Rutoken/romashka" }
    ]

    function refresh() {
        clear()
        certificates.forEach((certificate, i) => insert(count, {
            name: certificate.name, status: "Valid;" + qsTr("Valid until %1").arg("31.12.2027"),
            statusCRL: qsTr("Not revoked"), serialData: "7A 01 0" + i
        }))
        return 0
    }
    function get(row) { return certificates[row] || {} }
    function getIndexInList(index) { return certificates.findIndex(certificate => certificate.index === index) }
    function getKeyNameForCert(row) { return certificates[row] ? certificates[row].key : "" }
    function certHasKey(row) { return getKeyNameForCert(row) !== "" }

    Component.onCompleted: refresh()
}
