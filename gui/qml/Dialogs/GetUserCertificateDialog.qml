import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0

// Which certificate a protected resource gets to see.
CertificateWindow {
    id: dialog

    property string resource

    headerText: qsTr("Choose certificate")
    firstButtonEnabled: choice.currentIndex >= 0
    onFirstButtonClicked: Executor.tlsUserCertInfoReady(choice.currentValue)
    onSecondButtonClicked: Executor.tlsUserCertInfoReady(-1)
    onClosed: choice.currentIndex = -1

    customContentItem: Column {
        spacing: 16

        TWText {
            width: parent.width
            wrapMode: Text.Wrap
            textFormat: Text.StyledText
            text: qsTr("Choose certificate for connect to the secured resource")
                  + " <b>" + qsTr("\"%1\"").arg(TWMarkup.escape(dialog.resource)) + "</b>"
        }
        TWComboBox {
            id: choice
            width: parent.width
            model: certificates.map(function(certificate) {
                return { certSubjectCN: certificate.subjectCN,
                         certIndexInStorage: userCertsModel.getCertIndexInStorage(certificate.row) }
            })
            textRole: "certSubjectCN"
            valueRole: "certIndexInStorage"
            noteOf: function(row) {
                return qsTr("Valid until %1").arg(certificates[row].to) + ", " + certificates[row].authority
            }
            currentIndex: -1
            placeholderText: qsTr("Choose certificate")
            onReturnPressed: if (dialog.firstButtonEnabled) dialog.firstButtonClicked()
        }
    }
}
