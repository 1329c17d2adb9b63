import QtQuick 2.15
import twcomponents 2.0

// Which certificate resources get to see when nobody is asked.
CertificateWindow {
    id: dialog

    signal certificateChosen(string commonName, string serialNumber)

    headerText: qsTr("Choose default certificate")
    firstButtonEnabled: list.currentIndex >= 0
    onFirstButtonClicked: {
        var certificate = certificates[list.currentIndex]
        certificateChosen(certificate.subjectCN, certificate.serialNumber)
        close()
    }
    onSecondButtonClicked: close()

    customContentItem: Column {
        spacing: 8

        TWText {
            font.bold: true
            text: qsTr("Certificates")
        }
        Rectangle {
            width: parent.width
            height: 5 * 52 + 2
            radius: 6
            color: ThemeState.currentTheme.surface
            border.color: ThemeState.currentTheme.line

            ListView {
                id: list
                anchors { fill: parent; margins: 1 }
                clip: true
                focus: true
                boundsBehavior: Flickable.StopAtBounds
                model: certificates
                onModelChanged: currentIndex = -1
                delegate: TWListViewTextDelegate {
                    contentType: TWListViewDelegateContentType.AdditionalText
                    text: modelData.subjectCN + qsTr(" (until %1)").arg(modelData.to)
                    additionalText: qsTr("Issued to: ") + modelData.issuer
                    highlighted: ListView.isCurrentItem
                    onClicked: list.currentIndex = index
                }
            }
        }
    }
}
