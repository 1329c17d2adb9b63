import QtQuick 2.15
import Enums 1.0

// The profiles of somebody who has used the program for a while.
ListModel {
    id: model

    property string defaultProfile: "Офис Москва"
    readonly property int defaultProfileIndex: stored.findIndex(profile => profile.profileName === defaultProfile)
    property int currentProfile: -1
    property bool is_profile_locked: false
    property bool isBusy: false  // so that the default profile can't be unset

    signal profilesChanged()
    signal showMessage(string messageTitle, string message)
    signal renameProfile(string oldName)

    property var stored: [
        profile("Офис Москва", ["gw1.example.ru", "gw2.example.ru", "10.0.2.1"], { hasStoredPassword: true }),
        profile("Branch 2", ["gw2.branch.example.ru"], { authenticationType: 1, login: "ivanov", password: "secret",
                                                         hasStoredPassword: true }),
        profile("Branch 17", ["10.0.17.1", "10.0.17.2"]),
        profile("Test bench", [], { certificate: "", certificateIndex: "", keyContainer: "" }),
        profile("Archive", ["archive.example.ru"], { versionAs: 3, protocol: 0 })
    ]
    readonly property var newProfile: profile("NewProfile", [], { certificate: "", certificateIndex: "", keyContainer: "" })
    property var statuses: ({ "Test bench": Enums.STATE_ADDRESS_ERROR, "Branch 17": Enums.STATE_CERT_NOT_BOUND })
    property var calls: []  // to functions that change something

    function profile(name, addresses, other) {
        return Object.assign({
            profileName: name, versionAs: 4, protocol: 1, authenticationType: 0, login: "", password: "", pin: "",
            hasStoredPassword: false,
            certificate: "Иванов Иван", certificateIndex: "0", keyContainer: "System/ivanov", keyIndex: 0,
            attemptsCount: 5, waitInterval: 10, useProxyServer: false, proxyAddress: "", proxyPort: 0,
            authentification: "noauth", proxyLogin: "", proxyPassword: "",
            connections: addresses.map((address, i) => ({ connectionName: "Connection_" + i, address: address,
                tcpPort: 443, udpPort: 4433, protocol: 1, note: i ? "Резервный" : "" }))
        }, other)
    }

    function refresh() {
        clear()
        stored.forEach(profile => insert(count, {
            isDefault: profile.profileName === defaultProfile,
            name: profile.profileName,
            address: profile.connections.map(connection => connection.address).join("; "),
            status: profileStates[getProfileStatusByName(profile.profileName)],
            certificateData: profile.certificate
        }))
        profilesChanged()
        return 0
    }
    function get(row, reloadFromFile) {
        if (reloadFromFile && is_profile_locked) calls.push("undoes what is being edited")
        var profile = row === -1 ? newProfile : stored[row]
        return profile ? Object.assign({ isDefault: profile.profileName === defaultProfile }, profile) : {}
    }
    function getProfileName(row) { return stored[row] ? stored[row].profileName : "" }
    function getProfileStatusByName(name) { return statuses[name] || Enums.STATE_NOERROR }

    function note(name, parameters) { calls.push(name + JSON.stringify(Array.prototype.slice.call(parameters))) }
    function takeCalls() { return calls.splice(0).join("\n") }

    function set(row, values) { note("set", arguments); return true }
    function remove(row) { note("remove", arguments) }
    function setProfileName(name) { note("setProfileName", arguments) }
    function setDefaultProfile(name, password, pin) { note("setDefaultProfile", arguments) }
    function unsetDefaultProfile() {
        note("unsetDefaultProfile", arguments)
        if (!isBusy) defaultProfile = ""
    }
    function addConnection(row, name, address, port, protocol, text) { note("addConnection", arguments) }
    function setConnectionParams(row, name, address, port, protocol, text) { note("setConnectionParams", arguments) }
    function removeConnection(row, name) { note("removeConnection", arguments) }
    function upConnection(row, connection) { note("upConnection", arguments) }
    function downConnection(row, connection) { note("downConnection", arguments) }

    Component.onCompleted: refresh()
}
