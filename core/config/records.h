// The records of the profile store: a profile with its connections, and the global parameters.
#pragma once

#include <cstddef>
#include <cstdint>
#include <list>
#include <string>
#include <string_view>

#include "common/api.h"
#include "core/secrets/kvr_passwd.h"

/// A gateway's address as text in a field of fixed size. It is cut to fit, and has no terminating
/// zero when it fills the field.
struct KVR_API ServerAddress {
    char bytes[128] = {};

    ServerAddress& operator=(std::string_view text);
    std::string text() const;
};

/// Connection parameters. The service takes this block as it stands in memory.
struct _session_params {
    std::uint32_t reserved = 0;
    ServerAddress serverAddress;
    std::uint32_t localAddress = 0;  // first octet in the highest byte; 0: any
    std::uint16_t serverPort = 4433;
    std::uint16_t localPort = 7500;
    std::uint32_t mtu = 1450;
    std::uint32_t logTraffic = 0;  // 1: packets are recorded
    std::uint32_t connectTryCount = 5;
    std::uint32_t connectTryInterval = 10;  // seconds
    std::uint32_t reconnectOnLoss = 1;
    std::uint32_t disconnectOnTimeout = 0;  // seconds without traffic; 0: never
    std::uint32_t disableUnprotected = 0;   // 1: no other traffic while connected
    std::uint32_t rasVersion = 4;           // of the access server's protocol: 3 or 4
};
static_assert(sizeof(_session_params) == 172);
static_assert(offsetof(_session_params, localAddress) == 132);
static_assert(offsetof(_session_params, localPort) == 138);
static_assert(offsetof(_session_params, mtu) == 140);
static_assert(offsetof(_session_params, rasVersion) == 168);

struct _proxy_params {
    std::string address;  // empty: no proxy
    std::uint16_t port = 0;
    std::string auth = "noauth";
    std::string login;
    std::string password;

    bool operator==(const _proxy_params&) const = default;
};

/// One way to reach a gateway.
struct KVR_API ConnectionConfigStruct {
    _session_params params;
    _proxy_params proxy;
    std::string address;
    std::string name;
    std::uint16_t tcpPort = 443;
    std::uint16_t udpPort = 4433;
    std::string note;
    bool isTcp = false;

    /// "TCP" and "3.7 TCP" in any case; everything else is UDP. The text becomes upper case.
    void setConnTypeFromStr(std::string& text);
    std::string connTypeToStr() const { return isTcp ? "TCP" : "UDP"; }
};

struct KVR_API UserConfigStruct {
    std::string user;    // the local account that made the profile
    std::string cert;    // number in the store of user certificates, in hexadecimal
    std::string login;   // for authentication by login and password
    KvrPasswd password;  // of the login or, with a certificate, of the key container
    KvrPasswd pin;       // of the key container's token
    std::string keyMeta;
    std::uint32_t authType = 0;  // 0: certificate, 1: login and password

    /// What `cert` says; -1 when it names none.
    int certificateIndex() const;
};

/// A profile.
struct _Account {
    /// Bits of the masks: each stands for a field and its element in the store.
    enum Field : std::uint32_t {
        ServerAddress = 1u << 0,
        ServerPort = 1u << 1,
        LocalAddress = 1u << 2,
        LocalPort = 1u << 3,
        Mtu = 1u << 4,
        LogTraffic = 1u << 5,
        ConnectTryCount = 1u << 6,
        ConnectTryInterval = 1u << 7,
        ReconnectOnLoss = 1u << 8,
        DisconnectOnTimeout = 1u << 9,
        DisableUnprotected = 1u << 10,
        Cert = 1u << 11,
        User = 1u << 12,
        ProxyIp = 1u << 13,
        ProxyPort = 1u << 14,
        ProxyAuth = 1u << 15,
        ProxyLogin = 1u << 16,
        ProxyPassword = 1u << 17,
        RasVersion = 1u << 18,
        AuthType = 1u << 19,
        UserLogin = 1u << 20,
        UserPassword = 1u << 21,
        KeyMeta = 1u << 23,
        ConnectionType = 1u << 25,
        KeyPassword = 1u << 26,  // the same field as UserPassword
        KeyPin = 1u << 27,
    };
    static constexpr std::uint32_t secrets = UserPassword | KeyPassword | KeyPin;

    _Account() = default;
    explicit _Account(std::string name) : name(std::move(name)) {}

    UserConfigStruct userConfig;
    std::list<ConnectionConfigStruct> connections;
    ConnectionConfigStruct connection;  // the profile's own settings
    std::string name;
    std::uint32_t presentMask = 0;  // fields that the profile defines; the others hold defaults
    std::uint32_t omitMask = 0;     // fields that leave the store, whatever presentMask says
};

/// What profiles start from, and where the stores are.
struct KvrParamsStruct {
    _session_params params;
    std::string defAccount;      // name of the default profile
    std::string key = "SYSTEM";  // the key storage in use
    // Not kept in the profile store. Relative paths start at the home directory.
    std::string keyStorePath = "/etc/kvr/key";
    std::string userCertPath = ".kvr/cert/user";
    std::string caCertPath = "/etc/kvr/cert/ca";
    std::string resCertPath = ".kvr/cert/res";
    std::string tlsCaCertPath = "/etc/kvr/cert/tlsca";
    std::string userCrlPath = ".kvr/cert/crl";
    std::string crlPath = "/etc/kvr/cert/crl";
    std::string asCertPath = "/etc/kvr/cert/as";
    std::uint32_t reserved = 10485760;
};
