import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// What the key may be used for.
TWScrollArea {
    id: tab

    readonly property var groups: [
        { title: qsTr("Key appointment"), usages: [
            { text: qsTr("Electronic signature"), property: "eSignature", isFixed: true },
            { text: qsTr("Non-repudiation"), property: "nonRepudiation", isFixed: true },
            { text: qsTr("Key encryption"), property: "encryptKeys", isFixed: true, reset: "resetEencryptKeys" },
            { text: qsTr("Data encryption"), property: "dataEncryption", isFixed: true },
            { text: qsTr("Key negotiation"), property: "keyAgreement", isFixed: true },
            { text: qsTr("Certificate Signature Verification"), property: "signatureVerification" },
            { text: qsTr("CRL signature verification"), property: "crlSignatureVerification" },
            { text: qsTr("Encryption in key agreement"), property: "encrNegotiatiatingKeys" },
            { text: qsTr("Decryption in key agreement"), property: "decryptionNegotiatiatingKeys" }
        ] },
        { title: qsTr("Extended key usage"), usages: [
            { text: qsTr("Server authentication"), property: "serverAuthentication" },
            { text: qsTr("Client authentication"), property: "clientAuthentication", isFixed: true },
            { text: qsTr("EDS of software components"), property: "eSignatureSoftComponent" },
            { text: qsTr("Email protection"), property: "emailProtection" },
            { text: qsTr("Signing trusted time stamps"), property: "signatureTimestampLabels" },
            { text: qsTr("Signing OCSP responses"), property: "ocspResponses" }
        ] }
    ]
    readonly property var usages: groups[0].usages.concat(groups[1].usages)
    property var chosen: ({})  // by property, beside those that are always on

    function save() {
        usages.forEach(function(usage) { requestModel[usage.property] = Boolean(usage.isFixed || chosen[usage.property]) })
    }
    function clear() {
        chosen = {}
        usages.forEach(function(usage) {
            requestModel[usage.reset || "reset" + usage.property[0].toUpperCase() + usage.property.slice(1)]()
        })
    }

    spacing: 40

    Repeater {
        model: groups
        ColumnLayout {
            Layout.maximumWidth: 400
            spacing: 8

            TWText {
                font.bold: true
                text: modelData.title
            }
            Repeater {
                model: modelData.usages
                RowLayout {
                    spacing: 12
                    TWText {
                        Layout.fillWidth: true
                        wrapMode: Text.Wrap
                        text: modelData.text
                    }
                    TWText {
                        visible: Boolean(modelData.isFixed)
                        text: qsTr("On")
                        color: ThemeState.currentTheme.accent
                    }
                    TWSwitch {
                        type: TWSwitchType.Small
                        enabled: !modelData.isFixed
                        checked: Boolean(modelData.isFixed || tab.chosen[modelData.property])
                        Accessible.name: modelData.text
                        onToggled: tab.chosen[modelData.property] = checked
                    }
                }
            }
        }
    }
}
