import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../../Parts"

// Which file the certificate comes from.
TWScrollArea {
    property alias certificatePath: path.text
    readonly property bool isValid: certificatePath.trim()

    function clear() { certificatePath = "" }

    FormRow {
        text: qsTr("Filename")
        labelWidth: 120
        controlWidth: 500
        link.text: qsTr("View")
        link.onClicked: certificatePath = Executor.openFileDialog(["*.cer *.p7b"], Executor.ExistingFile)

        TWTextField {
            id: path
            infoMessage: qsTr("PKCS#7 (.p7b) files may contain more than one certificate")
            infoMessageVisible: true
        }
    }
}
