#include "k3proto/enums.h"

#include <array>

namespace K3Proto {
namespace {

template <typename Enum, std::size_t N>
const char* nameOf(Enum value, const std::array<const char*, N>& names, const char* unknown) {
    const auto index = static_cast<std::uint32_t>(value);
    return index < N ? names[index] : unknown;
}

}  // namespace

const char* enumToString(Status value) {
    static constexpr std::array names{"StatusIdle", "StatusConnecting", "StatusConnected"};
    return nameOf(value, names, "unknown status");
}

const char* enumToString(ConnectingStage value) {
    static constexpr std::array names{"InitialConnecting", "SearchingServer", "Authenticating",
                                      "VerifyingServer", "ConfiguringNetwork"};
    return nameOf(value, names, "unknown stage");
}

const char* enumToString(Transport value) {
    static constexpr std::array names{"Udp", "Tcp"};
    return nameOf(value, names, "unknown transport");
}

const char* enumToString(ProxyAuth value) {
    static constexpr std::array names{"NoAuth", "Basic", "NTLM", "Negotiate", "Kerberos"};
    return nameOf(value, names, "unknown auth");
}

const char* enumToString(Error value) {
    static constexpr std::array names{
        "ServerUnreach",
        "PortUnreach",
        "ServerTimeout",
        "BindVpnFail",
        "PppdFail",
        "RouteNotSet",
        "LoginFail",
        "UserAccessDeniedByTime",
        "UserBlocked",
        "InvalidServerCert",
        "UnknownClient",
        "ServerBlocked",
        "NoFreeLicenses",
        "MultipleConnectionsNotAllowed",
        "TooManyConnections",
        "TcpConnectionsNotAllowed",
        "VerifyServerCertChain",
        "CheckValidationValue",
        "RootCertNotFound",
        "ClientCertExpired",
        "ClientCertRevoked",
        "DecryptFail",
        "MacFail",
        "UpdateSeedFail",
        "IpNegotiationFail",
        "DisconnectedByServer",
        "ServerNotResponding",
        "InactivityTimeout",
        "InternalNonfatalError",
        "InternalFatalError",
        "CrlOrRootFileParseFail",
        "LoginFailOnProxy",
        "TimeOutOnProxy",
        "UnknownError",
    };
    return nameOf(value, names, "unknown error");
}

}  // namespace K3Proto
