import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import CertificateModel 1.0
import QmlExecutor 1.0
import "../../Dialogs"
import "../../Parts"

// The certificates of one kind.
ColumnLayout {
    id: tab

    property CertificateModel certificateModel
    property int type  // as the model has it
    readonly property bool isUser: type === CertificateModel.USER
    readonly property bool isRoot: type === CertificateModel.CA

    function refresh() { certificateModel.refresh() }

    function chooseFile() { return Executor.openFileDialog(["*.cer *.p7b"], Executor.ExistingFile) }

    function importCertificate() {
        var path = chooseFile()
        if (path && isUser) certImportMaster.open(path, certificateModel)
        else if (path) certificateModel.append(path)
        mainWindow.activateAppWindow()
    }

    // By its place in the store: the table may have other rows when the answer comes. Several certificates may have
    // its name: renewed ones, and those of other authorities.
    function remove(certificate) {
        var text = qsTr("Are you sure you want to delete the selected certificate?")
        if (isRoot) text += "\n\n" + qsTr("It will be deleted for all users of this computer. "
                                          + "Without it, they may be unable to connect.")
        text += "\n\n" + (certificate.subjectCN || certificate.subject)
                + " (%1 - %2, %3)".arg(certificate.from).arg(certificate.to).arg(certificate.authority)
        mainWindow.confirmDeletion(qsTr("Removing a certificate"), text, function() {
            certificateModel.remove(certificateModel.getIndexInList(certificate.index))
        })
    }

    function showCertificate(row) {
        certificatePanel.load().certificateInfo = certificateModel.get(row)
        certificatePanel.open()
    }

    spacing: 8

    TWToolBar {
        Layout.fillWidth: true
        spacing: 2

        TWButton {
            visible: isUser
            type: TWButtonType.InlineAccent
            text: qsTr("Request")
            onClicked: if (Executor.isEntropyEnabled()) certificateRequestMaster.openToFull()
        }
        TWTButton {
            text: qsTr("Refresh")
            iconItem.name: "base-actions_refresh"
            onClicked: refresh()
        }
        TWTButton {
            text: qsTr("Import")
            iconItem.name: "base-actions_import"
            onClicked: importCertificate()
        }
        TWTButton {
            text: qsTr("Delete")
            iconItem.name: "base-actions_delete"
            enabled: table.selectionSource.count === 1
            onClicked: remove(certificateModel.get(table.selectionSource.selection()[0]))
        }
        SearchField {
            id: search
            Layout.fillWidth: true
            Layout.leftMargin: 6
        }
    }
    TWTableView {
        id: table
        Layout.fillWidth: true
        Layout.fillHeight: true
        sourceModel: certificateModel
        filterString: search.text
        pagingEnabled: true
        emptyDataText: isUser ? qsTr("User certificates not found")
                     : isRoot ? qsTr("Root certificates not found") : qsTr("Server certificates not found")
        onRowDoubleClick: showCertificate(rowInModel)

        TWTableViewColumn {
            role: "name"
            title: qsTr("Issued to")
            width: 300
            enableSort: true
        }
        TWTableViewColumn {
            role: "status"
            title: qsTr("Status")
            minimumWidth: 300
            enableSort: true
            textOf: function(status) { return (status || "").split(";")[1] || "" }
            customDelegate: CertificateStatus {}
        }
        TWTableViewColumn {
            role: "statusCRL"
            title: qsTr("Status CRL")
            width: 300
            enableSort: true
            visible: !isRoot
            customDelegate: CrlStatus { statusOf: certificateModel.getCertCrlStatus }
        }
    }
    PagingBar {
        Layout.fillWidth: true
        table: table
    }

    // The model has imported a certificate whose root is missing, and waits for it.
    Connections {
        target: certificateModel

        function onSignalRequestRootPath(authority) {
            askForRoot(qsTr("Certificate import"), qsTr("Certificate imported. Its root certificate is not installed. "
                                                        + "Would you like to import root certificate?"), authority)
        }
        function onSignalRequestLoadFoundRoot(certName, authority) {
            askForRoot(qsTr("Certificate import"),
                       qsTr("Certificate imported. Found root certificate in file \"%1\", import it?").arg(certName),
                       authority, certName)
        }
        function onSignalWrongRootPath(authority) {
            askForRoot(qsTr("Root certificate import"), qsTr("Wrong root certificate selected. Select another?"),
                       authority)
        }
    }
    function askForRoot(header, text, authority, found) {
        var named = text + "\n\n" + qsTr("Missing certificate: %1").arg(authority)
        // Nobody has chosen the file that was found, and an authority trusted by accident vouches for any server.
        mainWindow.present(rootQuestion, { headerText: header, contentText: named, focusSecondButton: Boolean(found),
                                           action: function() {
            var path = found || chooseFile()
            if (path) certificateModel.provideRootCertForImport(path)
            else certificateModel.skipRootCertImporting()
        } })
    }
    Confirmation {
        id: rootQuestion
        firstButtonText: qsTr("Yes")
        secondButtonText: qsTr("No")
        refusal: certificateModel.skipRootCertImporting
    }
}
