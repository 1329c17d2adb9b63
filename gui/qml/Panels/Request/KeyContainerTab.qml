import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import RequestModel 1.0
import "../../Parts"

// Where the request and its private key go.
TWScrollArea {
    id: tab

    // As they will be written
    readonly property string requestFile: withoutExtension ? withoutExtension + ".req" : ""
    readonly property string printableFile: withoutExtension + ".html"
    readonly property string withoutExtension: file.text.replace(/\.req$/, "")

    // Looked up when asked: other programs make files, too.
    function existingFiles() {
        return [requestFile].concat(hasForm.checked ? printableFile : [])
                            .filter(function(path) { return requestModel.isFileExist(path) })
    }

    readonly property int storage: storages.currentIndex
    readonly property bool isPinRequired: storage >= 0 && storagesModel.isPinRequired(storage)
    readonly property bool isValid: requestFile && name.text && storage >= 0

    function startup() {
        file.text = requestModel.homeDir() + "/" + requestModel.kcName.split(" ")[0].replace(/\//g, "_") + ".req"
        name.text = requestModel.kcName
        algorithms.currentIndex = 0
    }
    function save(pin) {
        var record = storagesModel.get(storage, false)
        requestModel.kcName = name.text
        requestModel.requestFileName = requestFile
        requestModel.printableForm = hasForm.checked
        requestModel.printableFormName = hasForm.checked ? printableFile : ""
        requestModel.pemForm = base64.checked
        requestModel.ksType = record.kstype
        requestModel.ksPath = record.mount_point
        requestModel.rutokenPin = pin || ""
        requestModel.keyAlgorithm = algorithms.currentIndex === 1 ? RequestModel.GOST_R_3410_2012_512
                                                                  : RequestModel.GOST_R_3410_2012_256
    }
    function prepareForDataCheck() {
        return [
            { name: qsTr("Key container name"), value: name.text, modelVisible: true },
            { name: qsTr("Algorithm"), value: algorithms.currentText, modelVisible: true },
            { name: qsTr("Request file name"), value: requestFile, modelVisible: true },
            { name: qsTr("Name of the printable request form"), value: printableFile, modelVisible: hasForm.checked },
            { name: qsTr("Request file format"), value: base64.checked ? base64.text : binary.text, modelVisible: true }
        ]
    }
    function clear() {
        name.text = ""
        file.text = requestModel.homeDir() + "/.req"
        hasForm.checked = false
        base64.checked = true
        var properties = ["KcName", "RequestFileName", "PrintableForm", "PemForm", "KsType", "KsPath", "RutokenPin",
                          "KeyPassword", "PrintableFormName"]
        properties.forEach(function(property) { requestModel["reset" + property]() })
    }

    function chooseFile() {
        var path = Executor.openFileDialog([qsTr("Request file") + " (*.req)"], Executor.AnyFile)
        if (path) file.text = path.replace(/^file:\/\//, "").replace(/(\.req)?$/, ".req")
    }

    spacing: 28

    TWText {
        Layout.fillWidth: true
        wrapMode: Text.Wrap
        text: qsTr("Set the request file and key container parameters")
    }
    FormRow {
        text: qsTr("Key container name")
        labelWidth: 188
        controlWidth: 411
        TWTextField {
            id: name
            textFieldItem.maximumLength: 230
        }
    }
    FormRow {
        text: qsTr("Algorithm")
        labelWidth: 188
        controlWidth: 411
        TWComboBox {
            id: algorithms
            enabled: false
            model: ["GOST R 34.10-2012 256 bit", "GOST R 34.10-2012 512 bit"]
        }
    }
    FormRow {
        text: qsTr("Key store")
        labelWidth: 188
        controlWidth: 411
        link.text: qsTr("Refresh")
        link.onClicked: storages.refresh()
        StorageChoice {
            id: storages
            placeholderText: qsTr("Select key storage")
            currentIndex: 0
        }
    }
    FormRow {
        text: qsTr("Request file name")
        labelWidth: 188
        controlWidth: 411
        link.text: qsTr("Overview")
        link.onClicked: chooseFile()
        TWTextField {
            id: file
            isError: visible && requestModel.isFileExist(requestFile)
            errorMessage: qsTr("A file with the same name already exists!")
        }
    }
    ColumnLayout {
        spacing: 8
        TWText {
            font.bold: true
            text: qsTr("Request file format")
        }
        TWRadioButton {
            id: base64
            checked: true
            text: qsTr("Base64")
        }
        TWRadioButton {
            id: binary
            text: qsTr("Binary data")
        }
    }
    ColumnLayout {
        spacing: 8
        TWText {
            font.bold: true
            text: qsTr("Certificate request form")
        }
        TWSwitch {
            id: hasForm
            text: qsTr("Prepare a certificate request form")
        }
    }
}
