import QtQuick 2.15
import "../../Parts"

// How certificates, keys and revocation lists are checked.
SettingsTab {
    id: tab

    function send() { return generalSettingsModel.onSave() }

    source: generalSettingsModel
    controls: ({
        keysWarningExpirationDays: keyDays, certWarningExpirationDays: certificateDays, certAskForAdding: adding,
        certCheckAgainstCrl: checking, crlAllowedExpirationDays: blocking, crlAutoUpdate: loading, crlUpdatePeriod: period
    })

    Group {
        title: qsTr("User certificates")
        Counter {
            id: certificateDays
            enabled: !lockSettings
            text: qsTr("Warn about expiration in")
            unit: qsTr("days")
            to: 30
        }
        Option { id: adding; enabled: !lockSettings; text: qsTr("Request about adding other server certificates") }
    }
    Group {
        title: qsTr("Private key")
        Counter {
            id: keyDays
            enabled: !lockSettings
            text: qsTr("Warn about expiration in")
            unit: qsTr("days")
            to: 30
        }
    }
    Group {
        title: qsTr("CRL parametrs")
        Option {
            id: checking
            enabled: !lockSettings
            text: qsTr("Verify the authenticity of certificates")
            onToggled: {
                if (checked) return
                checked = true
                mainWindow.confirmLoss(qsTr("Information"),
                                       qsTr("Disabling CRL checking will reduce the security level. Continue?"),
                                       qsTr("OK"), function() { checking.checked = false })
            }
        }
        Counter {
            id: blocking
            enabled: !lockSettings && checking.checked
            text: qsTr("Block work when CRL expires after")
            unit: qsTr("days")
            from: 0
            to: 30
        }
        Option { id: loading; enabled: !lockSettings; text: qsTr("Automatic CRL loading") }
        Counter {
            id: period
            enabled: !lockSettings
            text: qsTr("CRL loading frequency")
            unit: qsTr("hours")
            to: 48
        }
    }
    Lock { tab: tab }
}
