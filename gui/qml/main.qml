import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import QtQuick.Window 2.15
import twcomponents 2.0
import CdpModel 1.0
import CertificateModel 1.0
import GeneralSettingsModel 1.0
import MyDevice 1.0
import ProfilesModel 1.0
import QmlExecutor 1.0
import StoragesModel 1.0
import "Dialogs"
import "Pages"
import "Panels"

// The main window. All pages, panels and dialogs live in it and reach what they share by the ids below.
T.ApplicationWindow {
    id: mainWindow

    property int savedX: Math.round((Screen.desktopAvailableWidth - width) / 2)
    property int savedY: Math.round((Screen.desktopAvailableHeight - height) / 2)
    property bool initialized: false  // the start is over; from then on closing only hides the window
    property alias isToolbarVisible: toolBar.visible

    // Opens a dialog for a question of the controller: a TWPopup or a QuestionWindow, with these
    // properties set. It gets its turn after those that are open or in line, and is brought in front of
    // the user. Call the controller's method for the answer, and the dialog closes. Where it closes
    // without an answer, by whatever way, the question is refused: by this function, if there is one.
    function ask(dialog, reject, properties) { line.add(dialog, properties, Executor.question, reject) }

    // Shows a message once those before it have been read.
    function tell(header, text) { line.add(msgBox, { headerText: header, contentText: text }, 0) }

    function activateAppWindow() {
        if (Screen.primaryOrientation === Qt.PortraitOrientation) showMaximized()
        else show()
        requestActivate()
        raise()
    }

    width: Math.min(1280 * MyDevice.dp, Screen.desktopAvailableWidth)
    height: Math.min(720 * MyDevice.dp, Screen.desktopAvailableHeight)
    minimumWidth: Math.min(800 * MyDevice.dp, Screen.desktopAvailableWidth)
    minimumHeight: Math.min(540 * MyDevice.dp, Screen.desktopAvailableHeight)
    title: Executor.applicationTitle()
    color: ThemeState.currentTheme.defaultWindowColor

    // Models
    GeneralSettingsModel { id: generalSettingsModel }
    ProfilesModel { id: profilesModel }
    CertificateModel {
        id: userCertsModel
        type: CertificateModel.USER
        check_on_crl: Executor.checkCrl
    }
    StoragesModel {
        id: storagesModel
        importedKeys: false
    }
    CdpModel { id: cdpModel }

    // Panels and dialogs
    QuestionLine { id: line }
    TWPopup {
        id: msgBox
        firstButtonText: qsTr("Close")
        firstButtonType: TWButtonType.Regular
        onFirstButtonClicked: close()
    }
    ProfilePanel { id: profilePanel }
    StoragesPanel { id: storagesPanel }
    CertificatePanel { id: certificatePanel }
    SettingsPanel { id: settingsPanel }
    RequestMasterPanel { id: certificateRequestMaster }
    UserCertImportDialog { id: certImportDialog }
    GetUserCertificateDialog { id: userCertDialog }
    EntropyDialog { id: entropyProgressPopup }
    Loader {
        id: certImportMaster

        function open(certPath, certModel) {
            active = true
            item.certificatePath = certPath
            item.certificateModel = certModel
            item.openToFull()
        }

        active: false
        sourceComponent: CertImportMasterPanel {}
    }

    Rectangle {
        id: toolBar
        width: parent.width
        height: visible ? 56 : 0
        color: ThemeState.currentTheme.popupBgColor

        TWToolBar {
            anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
            TWSegmentBar {
                id: tabBar
                Layout.alignment: Qt.AlignBottom
                TWSegmentTitle { text: qsTr("Profiles") }
                TWSegmentTitle { text: qsTr("Resources") }
                TWSegmentTitle { text: qsTr("Certificates") }
            }
            Item { Layout.fillWidth: true }
        }
        Rectangle {
            anchors.bottom: parent.bottom
            width: parent.width
            height: 1
            color: ThemeState.currentTheme.line
        }
    }
    StackLayout {
        anchors { fill: parent; topMargin: toolBar.height }
        currentIndex: tabBar.currentIndex

        ProfilesPage { id: profilesPage }
        Loader {
            id: resourcesPage
            active: false
            sourceComponent: TlsResourcesPage {}
        }
        Loader {
            id: certificatesPage
            active: false
            sourceComponent: CertificatesPage { Component.onCompleted: refreshCurrentTab() }
        }
    }
    Connections {
        target: tabBar
        function onCurrentIndexChanged() {
            if (tabBar.currentIndex === 1) resourcesPage.active = true
            else if (tabBar.currentIndex === 2 && certificatesPage.active) certificatesPage.item.refreshCurrentTab()
            else if (tabBar.currentIndex === 2) certificatesPage.active = true
        }
    }
}
