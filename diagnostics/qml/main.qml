import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import DiagnosticModel 1.0
import MyDevice 1.0
import "Shared"

// Collects what the makers need to look into a problem.
ProgramWindow {
    id: mainWindow

    property bool isExporting: false

    dp: device.dp
    preferredHeight: 660
    title: qsTr("Diagnostics data collection – Kavrel Velt Client")
    colorTheme: diagnosticModel.colorTheme
    about {
        productNameText: qsTr("Diagnostics data collection\nKavrel Velt Client")
        versionText: diagnosticModel.appVersion
    }
    onClosing: diagnosticModel.stopSavingAuditData()

    MyDevice { id: device }
    DiagnosticModel {
        id: diagnosticModel
        onStartArchiveCreation: {
            progressDialog.isCanceled = false
            patience.start()
        }
        onCreateArchiveResult: {
            patience.stop()
            progressDialog.close()
            resultDialog.isSuccess = isSuccess
            resultDialog.open()
        }
    }

    ProgramTask {
        id: task
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        title: qsTr("Diagnostic data")
        text: qsTr("For extended diagnostics, please include dump files in export")
        picture: "qrc:/images/veltdiagnostics.ico"

        TWCheckBox {
            id: dumps
            text: qsTr("Include dump files in export")
        }
        TWButton {
            type: TWButtonType.Simple
            text: qsTr("Export")
            enabled: !isExporting
            onClicked: {
                isExporting = true
                diagnosticModel.saveAuditData(dumps.checked)
                isExporting = false
            }
        }
    }
    TWIcon {
        anchors { right: parent.right; bottom: parent.bottom; margins: 32 }
        visible: y > task.y + task.height
        width: 200
        height: 200
        source: "qrc:/icons/icons_2.0/24x24/base/base_shield.svg"
        color: ThemeState.currentTheme.line
    }

    Timer {
        id: patience
        interval: 500  // Return, pressed twice for the file, would cancel what has just begun
        onTriggered: progressDialog.open()
    }
    TWPopup {
        id: progressDialog

        property bool isCanceled

        headerText: qsTr("Diagnostics information export in progress...")
        contentType: TWPopupContentType.Custom
        firstButtonText: qsTr("Cancel")
        firstButtonType: TWButtonType.Simple
        onFirstButtonClicked: {
            isCanceled = true
            diagnosticModel.stopSavingAuditData()
            close()
        }

        customContentItem: Item {
            implicitHeight: 56
            TWIcon {
                anchors.centerIn: parent
                width: 40
                height: 40
                name: "base-actions_refresh"
                color: ThemeState.currentTheme.accent
                RotationAnimation on rotation {
                    running: progressDialog.visible
                    from: 0
                    to: 360
                    duration: 1000
                    loops: Animation.Infinite
                }
            }
        }
    }
    TWPopup {
        id: resultDialog

        property bool isSuccess

        contentType: TWPopupContentType.Custom
        firstButtonText: qsTr("Close")
        firstButtonType: TWButtonType.Regular
        onFirstButtonClicked: close()

        customContentItem: RowLayout {
            spacing: 16
            TWIcon {
                Layout.preferredWidth: 40
                Layout.preferredHeight: 40
                name: resultDialog.isSuccess ? "status_complete" : "status_error_alt"
                color: resultDialog.isSuccess ? ThemeState.currentTheme.good : ThemeState.currentTheme.error
            }
            ColumnLayout {
                spacing: 4
                TWText {
                    Layout.fillWidth: true
                    type: TWTextType.Heading
                    wrapMode: Text.Wrap
                    text: resultDialog.isSuccess ? qsTr("Diagnostic data has been successfully exported")
                                                 : qsTr("Failed to export diagnostic data")
                }
                TWText {
                    Layout.fillWidth: true
                    wrapMode: Text.WrapAtWordBoundaryOrAnywhere
                    text: (resultDialog.isSuccess ? ""
                           : (progressDialog.isCanceled ? qsTr("Canceled by user")
                                                        : qsTr("Is the disk full or write-protected?")) + "\n")
                          + diagnosticModel.archive
                }
            }
        }
    }
}
