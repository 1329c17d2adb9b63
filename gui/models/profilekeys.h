// The names under which a profile's map holds its values, and those of its connections.
#pragma once

#include <QString>

struct ProfileKeys {
    static inline const QString isDefault = "isDefault";
    static inline const QString profileName = "profileName";
    static inline const QString profileNewName = "profileNewName";
    static inline const QString versionAs = "versionAs";  // of the gateway's protocol: 3 or 4
    static inline const QString localPort = "localPort";
    static inline const QString attemptsCount = "attemptsCount";
    static inline const QString waitInterval = "waitInterval";          // seconds
    static inline const QString timeToDisconnect = "timeToDisconnect";  // seconds

    // Gateways
    static inline const QString connections = "connections";  // a list of maps
    static inline const QString connectionName = "connectionName";
    static inline const QString address = "address";
    static inline const QString remotePort = "remotePort";
    static inline const QString tcpPort = "tcpPort";
    static inline const QString udpPort = "udpPort";
    static inline const QString protocol = "protocol";  // 1 TCP, 0 UDP
    static inline const QString note = "note";

    // What the gateway knows the user by
    static inline const QString authenticationType =
        "authenticationType";  // 0 certificate, 1 login
    static inline const QString login = "login";
    static inline const QString password = "password";
    static inline const QString certificate = "certificate";
    static inline const QString certificateIndex = "certificateIndex";  // in its store, hexadecimal
    static inline const QString certificatePath = "certificatePath";
    static inline const QString keyStorageType = "keyStorageType";
    static inline const QString keyStoragePath = "keyStoragePath";
    static inline const QString keyContainer = "keyContainer";
    static inline const QString keyIndex = "keyIndex";
    static inline const QString keyPassword = "keyPassword";
    static inline const QString pin = "pin";
    static inline const QString hasStoredPassword = "hasStoredPassword";
    static inline const QString isPassword = "isPassword";  // the default profile has one
    static inline const QString defaultPassword = "defaultPassword";

    static inline const QString useProxyServer = "useProxyServer";
    static inline const QString proxyAddress = "proxyAddress";
    static inline const QString proxyPort = "proxyPort";
    static inline const QString authentification = "authentification";
    static inline const QString proxyLogin = "proxyLogin";
    static inline const QString proxyPassword = "proxyPassword";
};
