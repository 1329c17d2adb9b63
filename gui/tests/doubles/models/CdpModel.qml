import QtQuick 2.15

ListModel {
    property bool crlLoading: false

    signal showMessage(string messageTitle, string message)
    signal crlLoadingComplete()

    function refresh() {}
    function updateCrls() {}
}
