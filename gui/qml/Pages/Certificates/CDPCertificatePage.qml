import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../../Panels"
import "../../Parts"

// Where revocation lists come from, and how each of them is.
ColumnLayout {
    id: page

    readonly property bool modifyEnable: Executor.modifyEnableMode
    readonly property int selectedRow: table.selectionSource.count === 1 ? table.selectionSource.selection()[0] : -1
    readonly property bool isOwn: selectedRow >= 0 && cdpModel.isUserAddedCdp(selectedRow)

    function refresh() {
        cdpModel.refresh()
        loadButton.enabled = true  // a download that nobody finishes must not block the next
    }

    // Points are remembered by their address: the table may have other rows when the answer comes.
    function rowOf(url) {
        for (var row = cdpModel.rowCount() - 1; row >= 0 && cdpModel.get(row) !== url;) --row
        return row
    }
    function remove(url) {
        mainWindow.confirmLoss(qsTr("Confirmation"), qsTr("Do you really want to delete the selected CDP?") + "\n\n" + url,
                               qsTr("Remove"), function() { cdpModel.remove(rowOf(url)) })
    }

    function importCrl() {
        var path = Executor.openFileDialog(["*.crl"], Executor.ExistingFile)
        if (path) cdpModel.importCrlFromFolder(path)
    }

    function showCrl(row) {
        if (cdpModel.getCrlStatusForCdp(row) !== 0) return
        crlPanel.crlInfo = cdpModel.getCrlForCdp(row)
        crlPanel.open()
    }

    spacing: 8

    TWToolBar {
        Layout.fillWidth: true
        spacing: 2

        TWButton {
            type: TWButtonType.InlineAccent
            contentType: TWButtonContentType.IconRight
            text: qsTr("Add")
            iconItem.name: "base-actions_add"
            enabled: modifyEnable
            onClicked: urlDialog.edit("")
        }
        TWTButton {
            text: qsTr("Edit")
            iconItem.name: "base-actions_edit"
            enabled: isOwn && modifyEnable
            onClicked: urlDialog.edit(cdpModel.get(selectedRow))
        }
        TWTButton {
            text: qsTr("Remove")
            iconItem.name: "base-actions_delete"
            enabled: isOwn && modifyEnable
            onClicked: remove(cdpModel.get(selectedRow))
        }
        TWTButton {
            text: qsTr("Refresh")
            iconItem.name: "base-actions_refresh"
            onClicked: refresh()
        }
        TWTButton {
            id: loadButton
            text: qsTr("Load")
            iconItem.name: "base-actions_download-file-alt"
            onClicked: enabled = cdpModel.updateCrls() < 0
        }
        TWTButton {
            text: qsTr("Import")
            iconItem.name: "base-actions_import"
            enabled: modifyEnable
            onClicked: importCrl()
        }
        SearchField {
            id: search
            Layout.fillWidth: true
            Layout.leftMargin: 6
        }
    }
    Connections {
        target: cdpModel
        function onCrlLoadingComplete() { loadButton.enabled = true }
    }

    TWTableView {
        id: table
        Layout.fillWidth: true
        Layout.fillHeight: true
        sourceModel: cdpModel
        filterString: search.text
        pagingEnabled: true
        emptyDataText: qsTr("CDP not found")
        onRowDoubleClick: showCrl(rowInModel)

        TWTableViewColumn {
            role: "producer"
            title: qsTr("Added")
            width: 150
            enableSort: true
            headerSearchType: TWTableHeaderSearchType.ComboBox
            comboBoxHeaderSearchItem {
                textRole: "text"
                valueRole: "value"
                model: [{ text: qsTr("All"), value: "" }, { text: qsTr("User"), value: "0" },
                        { text: qsTr("From certificate"), value: "1" }]
            }
            textOf: function(producer) { return producer === 0 ? qsTr("User") : qsTr("From certificate") }
        }
        TWTableViewColumn {
            role: "issuer"
            title: qsTr("Issuer")
            width: 300
            enableSort: true
        }
        TWTableViewColumn {
            role: "url"
            title: qsTr("URL")
            width: 300
            enableSort: true
        }
        TWTableViewColumn {
            role: "statusCRL"
            title: qsTr("CRL status")
            minimumWidth: 300
            enableSort: true
            customDelegate: CrlStatus { statusOf: cdpModel.getCrlStatusForCdp }
        }
    }
    PagingBar {
        Layout.fillWidth: true
        table: table
        countsFromOne: true
    }

    CrlPanel { id: crlPanel }
    TWPopup {
        id: urlDialog

        property string url  // that is changed, or empty to add one

        function edit(url) {
            urlDialog.url = url
            field.text = url || "http://"
            field.isError = false
            open()
        }
        function save() {
            field.isError = cdpModel.isCdpAlreadyAdded(field.text)
            if (field.isError) return
            if (url) {
                mainWindow.confirm(qsTr("Confirmation"), qsTr("Are you sure want to change CDP address?"), qsTr("OK"),
                                   function() {
                                       close()
                                       cdpModel.set(rowOf(url), field.text)
                                   })
            } else {
                close()  // before what may take long: the next may be open by then
                cdpModel.addCdpUrl(field.text)
            }
        }

        headerText: url ? qsTr("Edit CDP") : qsTr("Add CDP")
        contentType: TWPopupContentType.Custom
        footerType: TWPopupFooterType.TwoButton
        firstButtonText: qsTr("Save")
        firstButtonEnabled: field.acceptableInput && field.text !== url
        onFirstButtonClicked: save()
        onSecondButtonClicked: close()

        customContentItem: TWTextField {
            id: field
            errorMessage: qsTr("Address already exist")
            toolTipText: qsTr("URL")
            validator: RegExpValidator {
                regExp: /(?!.{129})((?:http|https):\/\/([a-zA-Z0-9:\/\[\]@!$&'()*+,;=._~%-]+(\?[a-zA-Z0-9:\/\[\]@!$&'()*+,;=._~%-]+)?(#[a-zA-Z0-9:\/\[\]@!$&'()*+,;=._~%-]+)?))/
            }
            onTextEdited: {
                isError = false
                // Whoever brings a scheme means that one, not the one that stands there.
                if (/^https?:\/\/https?:\/\//.test(text)) textFieldItem.remove(0, text.indexOf("//") + 2)
            }
        }
    }
}
