import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../../Parts"

// For which gateways the request is.
TWScrollArea {
    readonly property bool isExtentedKeyUsage: usages.currentIndex === 1

    // Requests are for newer gateways, unless a profile is for an older one.
    function propose() {
        types.currentIndex = 1
        for (var row = profilesModel.rowCount() - 1; row >= 0; --row)
            if (profilesModel.get(row).versionAs === Executor.K3PROTO) types.currentIndex = 0
    }
    function save() {
        if (types.currentIndex === 0) requestModel.provider = 1
        requestModel.ras = 3 + types.currentIndex
    }
    function prepareForDataCheck() {
        return [{ name: qsTr("Cryptographic Service Provider"), value: types.currentText, modelVisible: true }]
    }
    function clear() {
        usages.currentIndex = 0
        requestModel.resetProvider()
        requestModel.resetRasVersion()
    }

    FormRow {
        text: qsTr("Request type")
        labelWidth: 188
        controlWidth: 411
        TWComboBox {
            id: types
            model: [qsTr("Request for access server 3.X (AS 3.X)"), qsTr("Request for access server 4.X (AS 4.X or CA)")]
        }
    }
    FormRow {
        text: qsTr("Keys using")
        labelWidth: 188
        controlWidth: 411
        TWComboBox {
            id: usages
            model: [qsTr("Standard set"), qsTr("Extended set")]
        }
    }
}
