import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import CertificateModel 1.0
import QmlExecutor 1.0
import "Certificates"

// The certificates of the user, of servers and of authorities, and where revocation lists come from.
Rectangle {
    property alias currentTab: bar.currentIndex

    function refreshCurrentTab() { tabs.itemAt(tabs.currentIndex).refresh() }

    color: ThemeState.currentTheme.defaultWindowColor

    CertificateModel {
        id: serverCertsModel
        type: CertificateModel.AS
        check_on_crl: Executor.checkCrl
        onShowMessage: mainWindow.tell(messageTitle, message)
        onCertificateSuccessfullyAdded: cdpModel.updateCrls()
    }
    CertificateModel {
        id: rootCertsModel
        type: CertificateModel.CA
        check_on_crl: Executor.checkCrl
        onShowMessage: mainWindow.tell(messageTitle, message)
        onCertificateSuccessfullyAdded: cdpModel.updateCrls()
    }
    function refreshOthers() {
        serverCertsModel.refresh()
        rootCertsModel.refresh()
    }
    Connections {
        target: cdpModel
        function onCrlLoadingComplete() { if (Executor.checkCrl) refreshOthers() }
    }
    Connections {
        target: Executor
        function onCheckCrlChanged() { refreshOthers() }
    }

    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        TWSegmentBar {
            id: bar
            Layout.fillWidth: true
            Layout.leftMargin: 16
            TWSegmentTitle { text: qsTr("User") }
            TWSegmentTitle { text: qsTr("Server") }
            TWSegmentTitle { text: qsTr("Root") }
            TWSegmentTitle { text: qsTr("CDP") }
        }
        StackLayout {
            id: tabs
            Layout.margins: 16
            Layout.topMargin: 12
            currentIndex: bar.currentIndex
            onCurrentIndexChanged: refreshCurrentTab()

            CertificatesTab { certificateModel: userCertsModel; type: CertificateModel.USER }
            CertificatesTab { certificateModel: serverCertsModel; type: CertificateModel.AS }
            CertificatesTab { certificateModel: rootCertsModel; type: CertificateModel.CA }
            CDPCertificatePage {}
        }
    }
}
