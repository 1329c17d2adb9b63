import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import QtQuick.Window 2.15
import twcomponents 2.0
import CdpModel 1.0
import CertificateModel 1.0
import Enums 1.0
import GeneralSettingsModel 1.0
import MyDevice 1.0
import ProfilesModel 1.0
import QmlExecutor 1.0
import StoragesModel 1.0
import "Dialogs"
import "Main"
import "Pages"
import "Panels"
import "Parts"

// The main window. All pages, panels and dialogs live in it and reach what they share by the ids below.
T.ApplicationWindow {
    id: mainWindow

    readonly property int centredX: Screen.virtualX + Math.round((availableWidth - width) / 2)
    readonly property int centredY: Screen.virtualY + Math.round((availableHeight - height) / 2)
    property int savedX: centredX
    property int savedY: centredY
    property bool initialized: false  // the start is over; from then on closing only hides the window
    readonly property Item alwaysUsable: protection.cancelButton  // what waits may wait for the connection

    // Opens a dialog for a question of the controller: a TWPopup or a QuestionWindow, with these
    // properties set. It gets its turn after those that are open or in line, and is brought in front of
    // the user. Call the controller's method for the answer, and the dialog closes. Where it closes
    // without an answer, by whatever way, the question is refused: by this function, if there is one.
    function ask(dialog, reject, properties) { line.add(dialog, properties, Executor.question, reject) }

    // The same for a dialog of the screens themselves, whatever the controller asks meanwhile.
    function present(dialog, properties) { line.add(dialog, properties) }

    // Shows a message once those before it have been read. Then something may follow.
    function tell(header, text, then) { line.add(msgBox, { headerText: header, contentText: text }, 0, then) }

    // Asks before an action, which the button names. What follows in place of it, and the button for
    // that, may be left out. So may whether Return refuses, since somebody may be typing.
    function confirm(header, text, button, action, refusal, refusalButton, refusesByReturn = false) {
        line.add(confirmation, { headerText: header, contentText: text, firstButtonText: button, action: action,
                                 secondButtonText: refusalButton || qsTr("Cancel"), refusal: refusal,
                                 focusSecondButton: refusesByReturn })
    }
    // The same where something gets lost or less safe: Return refuses.
    function confirmLoss(header, text, button, action, refusalButton) {
        confirm(header, text, button, action, null, refusalButton, true)
    }
    function confirmDeletion(header, text, action) { confirmLoss(header, text, qsTr("Delete"), action) }

    function activateAppWindow() {
        if (Screen.primaryOrientation === Qt.PortraitOrientation) showMaximized()
        else if (visible) comeIntoSight(x, y)
        else visible = true  // show() would shrink a maximized window
        systemTray.bringHere(mainWindow)
        requestActivate()
        raise()
    }

    function quitApplication() {
        line.forget()
        hide()
        systemTray.hideTray()  // another client may start before this one has ended
        if (tray.hasTunnel && !Executor.autoDisconnect) return tray.sayGoodbye()
        Qt.callLater(Executor.quitApplication, Executor.autoDisconnect)
    }

    function applyDarkTheme() { applyTheme(ThemeState.darkSardenaTheme, Executor.DarkColorTheme) }
    function applyLightTheme() { applyTheme(ThemeState.lightSardenaTheme, Executor.LightColorTheme) }
    function applyTheme(theme, number) {
        ThemeState.currentTheme = theme
        themeSwitch.checked = number === Executor.DarkColorTheme
        if (Executor.colorTheme !== number) Executor.colorTheme = number
    }

    // A desktop may have several screens, and the window gets a frame.
    readonly property int availableWidth: Math.min(Screen.width, Screen.desktopAvailableWidth)
    readonly property int availableHeight: Math.min(Screen.height, Screen.desktopAvailableHeight)
    readonly property int roomHeight: availableHeight - 48
    readonly property bool isNarrow: width < 800  // on a small screen with large letters
    width: Math.min(1280 * MyDevice.dp, availableWidth)
    height: Math.min(720 * MyDevice.dp, roomHeight)
    minimumWidth: Math.min(800 * MyDevice.dp, availableWidth)
    minimumHeight: Math.min(540 * MyDevice.dp, roomHeight)
    title: Executor.applicationTitle()
    color: ThemeState.currentTheme.defaultWindowColor

    Component.onCompleted: {
        if (Executor.colorTheme === Executor.DarkColorTheme) applyDarkTheme()
        userCertsModel.refresh()
        Qt.callLater(start.continueInit1)
    }
    // To this place, unless its screen has been unplugged or got smaller: its middle is always to be seen.
    function comeIntoSight(left, top) {
        var isThere = Array.from(Qt.application.screens).some(function(screen) {
            var right = left + width / 2 - screen.virtualX, down = top + height / 2 - screen.virtualY
            return right >= 0 && right < screen.width && down >= 0 && down < screen.height
        })
        x = isThere ? left : centredX
        y = isThere ? top : centredY
    }
    onVisibleChanged: {
        if (visible) {
            comeIntoSight(savedX, savedY)
        } else {
            // Whoever makes a maximized one smaller later finds it in the middle of its screen, not in the corner.
            var isMaximized = visibility === Window.Maximized
            savedX = isMaximized ? Qt.binding(function() { return centredX }) : x
            savedY = isMaximized ? Qt.binding(function() { return centredY }) : y
        }
    }
    onClosing: {
        close.accepted = false
        if (initialized) return leave()
        if (!entropy.isGenerating()) return quitApplication()
        entropy.cancel()
        start.giveUp()
    }

    // The program lives on in the tray. Without one it ends, unless it has a tunnel to watch. Whoever
    // closes the window of a question says no.
    function leave() {
        if (!systemTray.missing) hide()
        else if (line.shown) return line.shown.dialog.close()
        else if (Executor.connectionState === Enums.STATE_FREE) return tray.quit()
        else showMinimized()
        tray.tellHowToReturn()
    }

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

    // What the window does by itself
    DialogLine {
        id: line
        question: Executor.question
        isUserElsewhere: systemTray.isUserElsewhere
        onDismissed: Executor.dismissQuestion(question)
    }
    Start { id: start }
    Entropy { id: entropy }
    Questions { id: questions }
    Notifications { id: notifications }
    ImportResult {}
    Tray { id: tray }

    // Dialogs and panels
    OnDemand {
        id: msgBox

        TWPopup {
            firstButtonText: qsTr("Close")
            firstButtonType: TWButtonType.Regular
            onFirstButtonClicked: close()
        }
    }
    OnDemand {
        id: confirmation
        Confirmation {}
    }
    OnDemand {
        id: disconnectProfileConfirmation

        WindowDialog {
            header: qsTr("Disconnecting profile")
            acceptButtonText: qsTr("Disconnect")
            rejectButtonText: qsTr("Cancel")
            onAboutToOpen: text = qsTr("Are you sure you want to disconnect the profile \"%1\"?").arg(Executor.currentConnection)
            onAcceptButtonClicked: Executor.disconnectLink()
        }
    }
    OnDemand {
        id: msgIButton
        TouchRequest {}
    }
    OnDemand {
        id: entropyProgressPopup
        EntropyDialog {}
    }
    OnDemand {
        id: certImportDialog
        UserCertImportDialog {}
    }
    OnDemand {
        id: userCertDialog
        GetUserCertificateDialog {}
    }
    OnDemand {
        id: profilePanel
        ProfilePanel {}
    }
    OnDemand {
        id: storagesPanel
        StoragesPanel {}
    }
    OnDemand {
        id: certificatePanel
        CertificatePanel {}
    }
    OnDemand {
        id: settingsPanel
        SettingsPanel {}
    }
    OnDemand {
        id: certificateRequestMaster
        RequestMasterPanel {}
    }
    OnDemand {
        id: certImportMaster

        function open(certPath, certModel) {
            var master = load()
            master.certificatePath = certPath
            master.certificateModel = certModel
            master.openToFull()
        }

        CertImportMasterPanel {}
    }
    OnDemand {
        id: aboutPageLoader
        AboutPage {}
    }

    Rectangle {
        id: toolBar
        width: parent.width
        height: 48
        color: ThemeState.currentTheme.popupBgColor

        TWToolBar {
            anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
            spacing: isNarrow ? 4 : 8

            TWSegmentBar {
                id: tabBar
                readonly property int saving: isNarrow ? 8 : 0  // for the state of the connection
                Layout.fillHeight: true
                onCurrentIndexChanged: showPage(currentIndex)
                TWSegmentTitle { text: qsTr("Profiles"); width: implicitWidth - tabBar.saving }
                TWSegmentTitle { text: qsTr("Resources"); width: implicitWidth - tabBar.saving }
                TWSegmentTitle { text: qsTr("Certificates"); width: implicitWidth - tabBar.saving }
            }
            Item { Layout.fillWidth: true; visible: !isNarrow }
            Protection {
                id: protection
                Layout.fillWidth: true
                Layout.maximumWidth: implicitWidth
                Layout.rightMargin: isNarrow ? 0 : 16
            }
            TWThemeSwitch {
                id: themeSwitch
                text: qsTr("Change theme")
                onToggled: checked ? applyDarkTheme() : applyLightTheme()
            }
            TWTButton {
                text: qsTr("Settings")
                iconItem { source: "qrc:/images/settings.svg"; width: 24; height: 24 }
                onClicked: settingsPanel.open()
            }
            TWTButton {
                text: qsTr("About")
                iconItem { source: "qrc:/icons/icons_2.0/24x24/base/base_about.svg"; width: 24; height: 24 }
                onClicked: aboutPageLoader.open()
            }
        }
        Rectangle {
            anchors.bottom: parent.bottom
            width: parent.width
            height: 1
            color: ThemeState.currentTheme.line
        }
    }

    function showPage(number) {
        if (number === 1) resourcesPage.active = true
        if (number !== 2) return
        certificatesPage.active = true
        certificatesPage.item.refreshCurrentTab()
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
            sourceComponent: CertificatesPage {}
        }
    }
}
