import QtQuick 2.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Parts"

// The program's start. Connections need random numbers, and these a seed that isn't too old.
Item {
    property bool isLoadingLists: false  // which nobody has asked for

    function continueInit1() {
        var validity = Executor.checkEntropySeedValidity()
        if (validity === Executor.SeedIsValid) return continueInit2()
        mainWindow.activateAppWindow()
        if (validity === Executor.FailedToLoadSeedFromFile) return update()
        seedDialog.load().daysToExpire = Math.max(0, validity)
        seedDialog.open()
    }

    // Without a seed there is no program.
    function update() {
        var result = Executor.updateEntropySeed()
        // Only a late clock may have made the old one look bad.
        var isOldGood = result === Executor.EntropySeedUpdateInterrupted
                        && Executor.checkEntropySeedValidity() >= Executor.SeedIsValid
        if (isOldGood || result === Executor.EntropySeedUpdated) return continueInit2()
        closingDialog.load().hasFailed = result === Executor.EntropySeedUpdateFailed
        closingDialog.open()
    }

    function updateBeforeTime() {
        if (Executor.updateEntropySeed() === Executor.EntropySeedUpdateFailed)
            mainWindow.tell(qsTr("Updating entropy seed failed"), qsTr("Failed to update entropy seed"))
        continueInit2()
    }

    function continueInit2() {
        storagesModel.asyncRefresh()
        crlTimer.start()
        Executor.onApplicationInitialized()
        tray.showState(Executor.connectionState)
        systemTray.updateConnections(profilesModel)
        profilesPage.updateConnectBtnEnabledStatus()
        if (!mainWindow.visible && !Executor.minimizeOnStart) Qt.callLater(mainWindow.activateAppWindow)
        mainWindow.initialized = true
        if (!Executor.startedAtLogin) hiding.start()
    }

    // The program can't go on, which the user has to read first.
    function giveUp() { closingDialog.open() }

    Timer {
        id: hiding
        interval: 1500  // by then the tray has been found, or the window is there
        onTriggered: if (!mainWindow.visible) tray.tellHowToReturn()
    }
    Timer {
        id: crlTimer
        interval: 5000
        onTriggered: {
            isLoadingLists = true  // the answer may come before the call ends
            if (cdpModel.updateCrls() === 0) return
            isLoadingLists = false
            interval = 60000  // the service is late, or has been busy with a slow connection
            restart()
        }
    }

    OnDemand {
        id: seedDialog

        TWPopup {
            id: seedQuestion

            property int daysToExpire  // 0: expired
            readonly property bool isExpired: daysToExpire === 0

            headerText: isExpired ? qsTr("Entropy seed update is required") : qsTr("Entropy seed update is recommended")
            contentText: isExpired ? qsTr("Entropy seed is expired. Usage of expired entropy seed is not safe. "
                                          + "You may update the entropy seed or exit the application.")
                                     + "\n\n" + qsTranslate("failures", "This machine's clock shows %1.")
                                                .arg(Qt.formatDateTime(new Date(), "dd.MM.yyyy hh:mm"))
                                   : qsTr("Entropy seed is expiring in %1 days. Usage of expired entropy seed is not safe. "
                                          + "It is strongly advised to update the entropy seed.").arg(daysToExpire)
            footerType: TWPopupFooterType.TwoButton
            firstButtonText: qsTr("Update entropy")
            secondButtonText: isExpired ? qsTr("Exit") : qsTr("Skip")
            onFirstButtonClicked: {
                close()
                if (isExpired) start.update()  // items have an update() of their own
                else updateBeforeTime()
            }
            onSecondButtonClicked: {
                close()
                if (isExpired) mainWindow.quitApplication()
                else continueInit2()
            }

            // Where the clock is set by the network, it may come late, too.
            Timer {
                interval: 1000
                repeat: true
                running: seedQuestion.opened
                onTriggered: {
                    if (Executor.checkEntropySeedValidity() !== Executor.SeedIsValid) return
                    seedQuestion.close()
                    notifications.refresh()
                    continueInit2()
                }
            }
        }
    }
    OnDemand {
        id: closingDialog

        TWPopup {
            property bool hasFailed: false  // and wasn't called off

            headerText: qsTr("Updating entropy seed failed")
            contentText: qsTr("Failed to update entropy seed. Application will be closed.") + (hasFailed ? "\n\n"
                         + qsTr("The disk may be full, or the folder ~/.kvr may belong to somebody else.") : "")
            firstButtonText: "Ok"
            firstButtonType: TWButtonType.Regular
            onFirstButtonClicked: close()
            onClosed: mainWindow.quitApplication()
        }
    }
}
