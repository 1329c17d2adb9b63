// What the front ends and the service say to each other: a header and a payload in one vector.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "common/api.h"
#include "common/secret.h"

/// The kinds of messages. Texts may have several parts, separated by "|||".
namespace MessageType {
enum : std::int32_t {
    // From the service, about a command
    Error = -1,    // text
    Success = 0,   // text; ends the request
    Warning = 1,   // text
    Info = 6,      // text
    Finish = 7,    // std::int32_t, the result; ends the request
    Session = 8,   // session_state, one for each connection
    Progress = 9,  // text, the stage of a connection being made
    Server = 25,   // text, the address being tried
    CrlsLoaded = 21,
    CrlsFailed = 22,  // text
    CrlAdded = 54,
    CrlAddFailed = 55,
    CrlDeleted = 56,
    CrlDeleteFailed = 57,

    // Questions of the service while a connection is being made; see HUI::CallbackNotify. Those for
    // another password tell the attempts left, and the length and the name of the profile.
    AskServerTrust = 16,     // text
    AskServerCert = 19,      // text: the gateway's certificate is unknown
    AskNewKeyPassword = 20,  // name of the profile and a zero: its key's password has expired
    WrongKeyPassword = 23,
    WrongUserPassword = 24,
    AskOneTimePassword = 69,
    WrongOneTimePassword = 70,  // a notice

    // To the service, about connections
    Connect = 100,     // see core/hub/commands/connect.cpp, as for the next two
    Disconnect = 101,  // with the payload of Connect: gives that up
    Statistics = 102,
    Parameters = 105,  // _session_params that have changed
    AppendLog = 106,
    Locale = 128,  // text, for the service's messages

    // The user's answers. A password is followed by a byte, 1 when it is to be stored. The others
    // are copies of the Connect that waits.
    ServerTrusted = 109,
    ServerRejected = 110,
    KeyPasswordChanged = 111,  // password
    KeyPasswordChangeDeclined = 112,
    KeyPassword = 113,      // password
    UserPassword = 114,     // password
    OneTimePassword = 115,  // password
    PasswordDeclined = 116,

    // TLS gateways: requests, notices, and questions with their answers
    SaveTlsServer = 117,    // JSON, see core/hub/commands/tlsservers.cpp
    DeleteTlsServer = 118,  // JSON
    CloseTlsSessions = 119,
    CountTlsSessions = 120,
    ListTlsResources = 121,
    CheckTlsConfig = 122,  // text, a host; empty: all
    ReloadTlsResources = 126,
    ImportTlsResources = 127,  // JSON
    TlsError = 33,             // text
    TlsConfigUpdated = 39,     // text, "count host"
    TlsSessions = 60,          // std::uint32_t
    TlsResources = 61,         // JSON
    TlsServerSaved = 62,       // JSON
    TlsServerSaveFailed = 64,
    TlsServerDeleted = 66,  // JSON
    TlsServerDeleteFailed = 67,
    TlsResourcesImported = 68,  // text, "1" for success
    AskTlsUserCert = 26,        // text, a resource
    TlsUserCert = 27,           // std::int32_t, index in the store; -1: none
    AskTlsKeyPassword = 28,     // text, a key container
    TlsKeyPassword = 29,        // JSON
    AskUserName = 34,
    UserName = 35,  // text
    AskProxyCredentials = 40,
    ProxyCredentials = 41,     // JSON and a byte: 1 to store them
    AskTlsStoragePin = 46,     // text, a key storage
    TlsStoragePin = 47,        // text
    AskTlsServerCert = 123,    // text
    TlsServerCertAnswer = 49,  // text, "1" or "0"
    AskTlsConfigUpdate = 124,
    TlsConfigUpdateAnswer = 52,  // text, "1" or "0"
    AskNewTlsKeyPassword = 125,  // JSON
    NewTlsKeyPassword = 58,      // JSON

    // To the service, about the configuration of the machine: CfgCommand
    AddCaCert = 200,
    DeleteCaCert = 201,
    ImportCrl = 202,
    DeleteCrl = 203,
    UpdateCrls = 204,
    AppendCdps = 206,
    RemoveCdps = 207,
    ModifyCdps = 208,
    SetProxy = 209,
    ResetProxyPassword = 210,
    SetGeneralSettings = 211,
    DisableEntropy = 213,
    SetTlsSettings = 214,
};
}  // namespace MessageType

class KVR_API Message {
public:
    struct Head {
        std::int32_t type;     // see MessageType
        std::uint32_t length;  // of the payload
    };

    explicit Message(std::int32_t type = 0, std::string_view payload = {});

    Head* Header() { return reinterpret_cast<Head*>(bytes_.data()); }
    const Head* Header() const { return reinterpret_cast<const Head*>(bytes_.data()); }
    /// Null when there is none.
    unsigned char* Payload();
    const unsigned char* Payload() const;

    std::int32_t type() const { return Header()->type; }
    /// The payload as a text; it may contain zeros.
    std::string_view text() const;
    /// Header and payload.
    const kvr::Secret& bytes() const { return bytes_; }

    Message& append(std::span<const unsigned char> bytes);
    Message& append(const kvr::Secret& bytes) { return append(std::span(bytes)); }
    Message& append(std::string_view text);
    /// A number or a record, as it stands in memory.
    template <typename T>
    Message& add(const T& value) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        return append(std::span(reinterpret_cast<const unsigned char*>(&value), sizeof value));
    }
    /// The value at this place of the payload. False, and the value unchanged, when the payload
    /// ends before it does.
    template <typename T>
    bool read(T& value, std::size_t offset = 0) const {
        static_assert(std::is_trivially_copyable_v<T>);
        return copyTo(&value, sizeof value, offset);
    }

private:
    bool copyTo(void* value, std::size_t size, std::size_t offset) const;

    kvr::Secret bytes_;  // some payloads are passwords
};
