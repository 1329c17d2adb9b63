import QtQuick 2.15
import twcomponents 2.0
import "../../Parts"

// For which gateways the request is.
TWScrollArea {
    readonly property bool isExtentedKeyUsage: usages.currentIndex === 1

    function save() {
        if (types.currentIndex === 0) requestModel.provider = 1
        requestModel.ras = 3 + types.currentIndex
    }
    function prepareForDataCheck() {
        return [{ name: qsTr("Cryptographic Service Provider"), value: types.currentText, modelVisible: true }]
    }
    function clear() {
        types.currentIndex = usages.currentIndex = 0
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
