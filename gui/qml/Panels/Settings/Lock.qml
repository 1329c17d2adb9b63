import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0

// Keeps settings from being changed by people who are no administrators.
RowLayout {
    property SettingsTab tab
    property string openTip: qsTr("Lock settings")

    spacing: 4

    TWTButton {
        Layout.leftMargin: -10  // its icon stands below the check boxes
        text: tab.lockSettings ? qsTr("Unlock settings") : openTip
        iconItem {
            source: "qrc:/icons/icons_2.0/24x24/base-actions/base-actions_" + (tab.lockSettings ? "lock.svg" : "unlock.svg")
            width: 20
            height: 20
        }
        onClicked: tab.lockSettings = !tab.lockSettings || !Executor.askAndVerifyAdminCredentials()
    }
    TWText {
        Layout.fillWidth: true
        type: TWTextType.Small
        wrapMode: Text.Wrap
        text: tab.lockSettings ? qsTr("Click the lock to make changes") : qsTr("Click the lock to prevent further changes")
    }
}
