import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import QmlExecutor 1.0
import "../Parts"
import "Settings"

// All settings. They are kept when "Save" is pressed, and forgotten otherwise.
TWPanel {
    id: panel

    property alias currentTab: bar.currentIndex
    readonly property var tabs: [common, certificates, tls, vpn, proxy]

    function save() {
        tabs.forEach(function(tab) { tab.refresh() })
        if (proxy.hasChanges && proxy.wrongField) {
            bar.currentIndex = tabs.indexOf(proxy)
            return proxy.wrongField.forceActiveFocus()
        }
        var failures = tabs.map(function(tab) { return tab.saveSettings() }).filter(Boolean)
        Executor.updateSystemTrayIcon()
        if (failures.length)
            mainWindow.tell(qsTr("Some settings have not been saved"), Executor.errorString(failures[0]))
        else close()
    }

    panelTitle: qsTr("Settings")
    panelOpenedWidth: 758
    // What wasn't saved, such as a password, goes with the panel.
    onOpenedChanged: {
        tabs.forEach(function(tab) { tab.resetSettings() })
        if (opened) bar.currentIndex = 0
    }

    ColumnLayout {
        anchors { fill: parent; bottomMargin: footer.height }
        spacing: 0

        TWTabBar {
            id: bar
            Layout.fillWidth: true
            tabFillWidth: true
            spacing: 2
            TWTabButton { text: qsTr("Common") }
            TWTabButton { text: qsTr("Certificates") }
            TWTabButton { text: qsTr("TLS") }
            TWTabButton { text: qsTr("VPN") }
            TWTabButton { text: qsTr("Proxy") }
            TWTabButton { text: qsTr("Configuration") }
        }
        StackLayout {
            currentIndex: bar.currentIndex

            GeneralSettingsTab { id: common }
            CertificateSettingsTab { id: certificates }
            TlsSettingsTab { id: tls }
            VpnSettingsTab { id: vpn }
            ProxySettingsTab { id: proxy }
            ConfigurationSettingsTab {}
        }
    }
    PanelFooter {
        id: footer
        firstButton {
            text: qsTr("Save")
            enabled: common.hasChanges || certificates.hasChanges || tls.hasChanges || vpn.hasChanges
                     || proxy.hasChanges && !proxy.wrongField
        }
        onAccepted: save()
        onRejected: close()
    }
}
