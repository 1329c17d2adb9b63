import QtQuick 2.15

ListModel {
    id: model

    enum CertType { USER, AS, CA }

    property int type: CertificateModel.USER
    property bool check_on_crl: false

    signal showMessage(string messageTitle, string message)
    signal certificateSuccessfullyAdded()
    signal signalRequestLoadFoundRoot(string certName, string authority)
    signal signalRequestRootPath(string authority)
    signal signalWrongRootPath(string authority)

    property var calls: []  // to functions that change something
    property var certificates: [
        [
            { index: "0", name: "Иванов Иван", key: "System/ivanov" },
            { index: "3", name: "Petrov Petr", key: "", status: "NotValid;" + qsTr("Revoked"), crl: 1 },
            { index: "a", name: "ООО «Ромашка»", key: "Rutoken/romashka",
              status: "Valid;" + qsTr("Certificate expires in %1 day(s)").arg(3) },
            { index: "b", name: "Иванов Иван", key: "Rutoken/ivanov-2033", to: "15.01.2033" }
        ],
        [{ index: "1", name: "gw1.example.ru" }],
        [{ index: "0", name: "Головной удостоверяющий центр" }, { index: "1", name: "Test CA" }]
    ][type]

    function refresh() {
        clear()
        certificates.forEach((certificate, i) => insert(count, {
            name: certificate.name, status: get(i).status,
            statusCRL: certificate.crl ? qsTr("Not found") : qsTr("Valid"), serialData: get(i).serialNumber
        }))
        return 0
    }
    function get(row) {
        var certificate = certificates[row]
        if (!certificate) return {}
        return {
            subject: "CN=%1, L=Санкт-Петербург, C=RU, O=ООО «Ромашка», E=mail@example.ru, INN=007812345678".arg(certificate.name),
            subjectCN: certificate.name, issuer: "CN=Головной удостоверяющий центр, C=RU",
            authority: "Головной удостоверяющий центр",
            from: "01.02.2031", to: certificate.to || "01.02.2032", status: certificate.status || "Valid;" + qsTr("Valid"),
            index: certificate.index, serialNumber: "7A0" + row + "03E2F1009C44D10B5A7733C2E8F10"
        }
    }
    function getIndexInList(index) { return certificates.findIndex(certificate => certificate.index === index) }
    function getCertIndexInStorage(row) { return certificates[row] ? parseInt(certificates[row].index, 16) : -1 }
    function getCertSubjectCN(row) { return certificates[row] ? certificates[row].name : "" }
    function getCertCrlStatus(row) { return certificates[row] ? certificates[row].crl || 0 : 1 }
    function getKeyNameForCert(row) { return certificates[row] ? certificates[row].key || "" : "" }
    function certHasKey(row) { return getKeyNameForCert(row) !== "" }

    function note(name, parameters) { calls.push(name + JSON.stringify(Array.prototype.slice.call(parameters))) }
    function takeCalls() { return calls.splice(0).join("\n") }

    function remove(row) { note("remove", arguments) }
    function append(path) { note("append", arguments) }
    function provideRootCertForImport(path) { note("provideRootCertForImport", arguments) }
    function skipRootCertImporting() { note("skipRootCertImporting", arguments) }
    function appendKeyPair(storage, key, pin, certificate, type, version) { note("appendKeyPair", arguments) }
    function appendCertWithKeyMatching(certificate, storage, index, name, pin, type, version) {
        note("appendCertWithKeyMatching", arguments)
    }

    Component.onCompleted: if (type === CertificateModel.USER) refresh()
}
