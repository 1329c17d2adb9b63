import QtQuick 2.15
import twcomponents 2.0
import "../Parts"

// What a revocation list says.
TWPanel {
    id: panel

    property var crlInfo: ({})

    panelTitle: qsTr("CRL data")

    TWScrollArea {
        anchors { fill: parent; bottomMargin: footer.height }
        textOnly: true

        Detail { name: qsTr("CDP: "); value: crlInfo.cdp || "" }
        Detail { name: qsTr("Issuer: "); value: crlInfo.issuer || "" }
        Detail { name: qsTr("Validity period: "); value: (crlInfo.lastUpdate || "") + " - " + (crlInfo.nextUpdate || "") }
    }
    PanelFooter {
        id: footer
        firstButton.visible: false
        secondButton.text: qsTr("Close")
        onRejected: panel.close()
    }
}
