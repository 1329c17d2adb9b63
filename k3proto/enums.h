// How the tunnel engine for the older gateways says where it stands and what went wrong.
#pragma once

#include <cstdint>

#include "common/api.h"

namespace K3Proto {

enum class Status : std::uint32_t {
    StatusIdle = 0,
    StatusConnecting = 1,  // or waiting to reconnect
    StatusConnected = 2,
};

enum class ConnectingStage : std::uint32_t {
    InitialConnecting = 0,
    SearchingServer = 1,
    Authenticating = 2,
    VerifyingServer = 3,
    ConfiguringNetwork = 4,
};

enum class Transport : std::uint32_t { Udp = 0, Tcp = 1 };

enum class ProxyAuth : std::uint32_t {
    NoAuth = 0,
    Basic = 1,
    NTLM = 2,
    Negotiate = 3,  // refused: not offered
    Kerberos = 4,   // refused: not offered
};

enum class Error : std::uint32_t {
    ServerUnreach = 0,
    PortUnreach = 1,
    ServerTimeout = 2,
    BindVpnFail = 3,
    PppdFail = 4,
    RouteNotSet = 5,
    LoginFail = 6,
    UserAccessDeniedByTime = 7,
    UserBlocked = 8,
    InvalidServerCert = 9,
    UnknownClient = 10,
    ServerBlocked = 11,
    NoFreeLicenses = 12,
    MultipleConnectionsNotAllowed = 13,
    TooManyConnections = 14,
    TcpConnectionsNotAllowed = 15,
    VerifyServerCertChain = 16,
    CheckValidationValue = 17,
    RootCertNotFound = 18,
    ClientCertExpired = 19,
    ClientCertRevoked = 20,
    DecryptFail = 21,
    MacFail = 22,
    UpdateSeedFail = 23,
    IpNegotiationFail = 24,
    DisconnectedByServer = 25,
    ServerNotResponding = 26,
    InactivityTimeout = 27,
    InternalNonfatalError = 28,
    InternalFatalError = 29,
    CrlOrRootFileParseFail = 30,
    LoginFailOnProxy = 31,
    TimeOutOnProxy = 32,
    UnknownError = 33,
    // 34 and 35 come as notices of what the gateway wants on the client's machine. They have no
    // name.
};

/// The name as above; "unknown status" and the like for any other value.
KVR_API const char* enumToString(Status value);
KVR_API const char* enumToString(ConnectingStage value);
KVR_API const char* enumToString(Transport value);
KVR_API const char* enumToString(ProxyAuth value);
KVR_API const char* enumToString(Error value);

}  // namespace K3Proto
