import QtQuick 2.15

ListModel {
    property bool crlLoading: false
    property int updateResult: 0

    signal showMessage(string messageTitle, string message)
    signal crlLoadingComplete()

    property var calls: []  // to functions that change something
    property var points: [
        { producer: 0, issuer: "Головной удостоверяющий центр", url: "http://crl.example.ru/Root%201.crl", status: 0 },
        { producer: 1, issuer: "Test CA", url: "http://crl.example.ru/test.crl", status: 0 },
        { producer: 1, issuer: "ООО «Ромашка»", url: "https://[2001:db8::1]/romashka.crl", status: -1210 }
    ]

    function refresh() {
        clear()
        points.forEach(point => insert(count, { producer: point.producer, issuer: point.issuer, url: point.url,
                                                statusCRL: point.status ? qsTr("Not found") : qsTr("Valid") }))
    }
    function get(row) { return points[row] ? points[row].url : "" }
    function isUserAddedCdp(row) { return row >= 0 && row < points.length && points[row].producer === 0 }
    function isCdpAlreadyAdded(url) { return points.some(point => point.url.toLowerCase() === url.toLowerCase()) }
    function getCrlStatusForCdp(row) { return points[row] ? points[row].status : -1 }
    function getCrlForCdp(row) {
        return { cdp: points[row].url, issuer: points[row].issuer, lastUpdate: "01.02.2031 00:00:00",
                 nextUpdate: "01.03.2031 00:00:00" }
    }

    function note(name, parameters) { calls.push(name + JSON.stringify(Array.prototype.slice.call(parameters))) }
    function takeCalls() { return calls.splice(0).join("\n") }

    function updateCrls() { note("updateCrls", arguments); return updateResult }
    function addCdpUrl(url) { note("addCdpUrl", arguments) }
    function set(row, url) { note("set", arguments) }
    function remove(row) { note("remove", arguments) }
    function importCrlFromFolder(path) { note("importCrlFromFolder", arguments) }

    Component.onCompleted: refresh()
}
