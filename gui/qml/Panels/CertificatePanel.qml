import QtQuick 2.15
import twcomponents 2.0
import "../Parts"

// What a certificate says.
TWPanel {
    id: panel

    property var certificateInfo: ({})

    panelTitle: qsTr("Certificate data")

    TWScrollArea {
        anchors { fill: parent; bottomMargin: footer.height }
        textOnly: true

        Detail { name: qsTr("Subject: "); value: certificateInfo.subject || "" }
        Detail {
            name: qsTr("Serial number: ")
            wrapMode: Text.WrapAnywhere
            value: ((certificateInfo.serialNumber || "").match(/..?/g) || []).join(":")
        }
        Detail { name: qsTr("Issuer: "); value: certificateInfo.issuer || "" }
        Detail {
            name: qsTr("Validity period: ")
            value: qsTr("%1 - %2").arg(certificateInfo.from || "").arg(certificateInfo.to || "")
        }
        Detail { name: qsTr("Status: "); value: (certificateInfo.status || "").split(";")[1] || "" }
    }
    PanelFooter {
        id: footer
        firstButton.visible: false
        secondButton.text: qsTr("Close")
        onRejected: panel.close()
    }
}
