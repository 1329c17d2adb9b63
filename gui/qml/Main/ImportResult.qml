import QtQuick 2.15
import QmlExecutor 1.0

// What follows the import of a profile: a first connection, or what the profile still lacks.
Item {
    Connections {
        target: Executor

        function onProfileImportStatus(status) {
            if (status < 0) return mainWindow.tell(qsTr("Error"), Executor.errorString(status))
            if (status === Executor.ProfileImportInterrupted)
                return mainWindow.tell(qsTr("Information"), Executor.errorString(status))
            notifications.refresh()
            var profile = profilesModel.get(profilesModel.rowCount() - 1)
            profilesPage.selectedProfile = profile.profileName
            if (status === Executor.ProfileImportedNeedAuthInfo && profile.authenticationType !== Executor.LoginAuth)
                mainWindow.tell(qsTr("Information"),
                                qsTr("You must add the certificate to the profile or change the authentication type"), editLast)
            else if (status === Executor.ProfileImportedNeedKeyInfo)
                mainWindow.tell(qsTr("Information"), qsTr("You must fill key information in profile"), editLast)
            else
                mainWindow.tell(qsTr("Information"), qsTr("Profile has been imported"), lists.whenLoaded)
            lists.load()
        }
    }
    function editLast() {
        Executor.rejectTestConnection()
        profilesPage.editProfile(profilesModel.rowCount() - 1)
    }
    // Late, it comes over whatever somebody types by then.
    function offerConnection(isLate) {
        mainWindow.confirm(qsTr("Confirmation"), qsTr("Would you like to try to connect using an imported profile?"),
                           qsTr("Connect"), connect, Executor.rejectTestConnection, qsTr("Skip"), isLate)
    }
    function connect() {
        if (!Executor.currentConnection) return Executor.setTestConnection()
        profilesPage.insteadOfCurrent(Executor.setTestConnection, Executor.rejectTestConnection)
    }

    // Without the revocation lists that the new certificates name, the first connection would fail.
    Timer {
        id: lists

        property bool isWaitedFor: false

        function load() {
            if (Executor.checkCrl) start()
            if (cdpModel.updateCrls() !== 0) finish()
        }
        function whenLoaded() {
            isWaitedFor = running
            if (!running) offerConnection(false)
        }
        function finish() {
            stop()
            if (isWaitedFor) offerConnection(true)
            isWaitedFor = false
        }

        interval: 10000
        onTriggered: finish()
    }
    Connections {
        target: cdpModel
        function onCrlLoadingComplete() { lists.finish() }
    }
}
