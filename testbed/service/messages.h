// The numbers by which the service and its clients know their messages.
#pragma once

#include <cstdint>

namespace service {

/// What clients want of their connections, at /tmp/kvrcmdm.soc.
enum class Ask : std::uint32_t {
    Connect = 100,
    // Ends a user's connections. With the content of a connect request it calls that one off.
    Disconnect = 101,
    Statistics = 102,
    Parameters = 105,
    LogLine = 106,
    // Answers while a connect request waits. Those with a secret carry it, then one byte: 1 to
    // store it. The others are copies of the request.
    TrustServer = 109,
    RefuseServer = 110,
    KeyPasswordChanged = 111,
    KeyPasswordStays = 112,
    KeyPassword = 113,
    UserPassword = 114,
    OneTimePassword = 115,
    NoPassword = 116,
    Locale = 128,
};

/// What clients want changed on this machine, at /tmp/kvrcfgs.soc. The content is JSON:
/// {"data": ..., "type": the number, "user": who wants it}.
enum class Change : std::uint32_t {
    AddAuthority = 200,     // Base64
    DeleteAuthority = 201,  // its index in the store
    ImportCrl = 202,        // path of a file
    DeleteCrl = 203,        // its index in the store
    UpdateCrls = 204,       // null; CrlsUpdated or CrlsNotUpdated follows the final answer
    AddCrlPoints = 206,     // addresses
    RemoveCrlPoints = 207,  // addresses, and positions from 1
    ModifyCrlPoints = 208,  // pairs of an address or a position, and the new address
    ProxySettings = 209,    // the settings, here and below
    ForgetProxyPassword = 210,
    GeneralSettings = 211,
    StopCollectingEntropy = 213,
    TlsSettings = 214,
};

/// What clients want of TLS gateways, at /tmp/kvrtlscmdm.soc. No final answers there.
enum class Tls : std::uint32_t {
    SaveServer = 117,    // {"host": text, "name": text, "serverId": number, unless it is new}
    DeleteServer = 118,  // {"serverId": number}
    CloseConnections = 119,
    CountConnections = 120,
    ListResources = 121,
    UpdateResources = 122,  // host of a gateway; empty: all
    ReadResourcesAgain = 126,
    ImportResources = 127,  // the members of all three files
    Locale = 128,
};

/// What the service tells its clients.
enum class Tell : std::uint32_t {
    Warning = 1,
    Alive = 2,  // means nothing to clients, but that the service is still at work
    Information = 6,
    Final = 7,  // a result of 4 bytes, which ends a request
    Session = 8,
    Progress = 9,
    TrustQuestion = 19,
    NewKeyPasswordQuestion = 20,
    CrlsUpdated = 21,
    CrlsNotUpdated = 22,
    KeyPasswordQuestion = 23,
    UserPasswordQuestion = 24,
    Address = 25,
    ResourcesUpdated = 39,  // "count host"
    CrlAdded = 54,
    CrlNotAdded = 55,
    CrlDeleted = 56,
    CrlNotDeleted = 57,
    ConnectionCount = 60,  // 4 bytes
    Resources = 61,        // JSON, as the next
    ServerSaved = 62,
    ServerNotSaved = 64,
    ServerDeleted = 66,
    ServerNotDeleted = 67,
    ResourcesImported = 68,  // "1", or something else
    OneTimePasswordQuestion = 69,
    WrongOneTimePassword = 70,
};

}  // namespace service
