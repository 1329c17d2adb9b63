import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../../Parts"

// Takes settings to another machine.
TWScrollArea {
    spacing: 24

    Group {
        title: qsTr("Exportation")
        FormRow {
            text: qsTr("Exported data")
            labelWidth: 172
            controlWidth: 330
            link.text: qsTr("Export")
            link.onClicked: Executor.exportSettings(kinds.currentIndex)
            TWComboBox {
                id: kinds
                model: [qsTr("All"), qsTr("Only AS profiles"), qsTr("Only resources"), qsTr("Export certificates")]
            }
        }
    }
    Group {
        title: qsTr("Importation")
        TWButton {
            type: TWButtonType.LinkAccent
            size: SizeTypes.XSmall
            text: qsTr("Import")
            onClicked: {
                var path = Executor.openFileDialog(["*.json"], Executor.ExistingFile)
                if (path) Executor.importSettings(path)
            }
        }
    }
}
