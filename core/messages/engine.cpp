#include "core/messages/engine.h"

#include <cstddef>
#include <string_view>

#include "core/messages/general.h"
#include "core/messages/result.h"
#include "k3proto/enums.h"
#include "k4proto/connection/connection_fsm.h"
#include "k4proto/k4proto_errors.h"

namespace kvr::messages {
namespace {

/// The texts stand in the order of the values.
template <typename Enum, std::size_t Size>
std::string textOf(Enum value, const Text (&texts)[Size], Text otherwise) {
    const auto index = static_cast<std::uint32_t>(value);
    return (index < Size ? texts[index] : otherwise)();
}

constexpr auto unknown_error = Text("Unknown error");

}  // namespace

std::string k3proto_enum_string(K3Proto::Status status) {
    static constexpr Text texts[] = {
        Text("No connection"),
        Text("Connecting"),
        Text("Connection established"),
    };
    return textOf(status, texts, Text("Connection status unknown"));
}

std::string k3proto_enum_string(K3Proto::ConnectingStage stage) {
    static constexpr Text texts[] = {
        Text("Preparing for the connection"),
        Text("Searching for the server"),
        Text("Authenticating"),
        Text("Verifying the server"),
        Text("Configuring the network"),
    };
    return textOf(stage, texts, Text("Connection is in unknown stage"));
}

std::string k3proto_enum_string(K3Proto::Error error) {
    static constexpr Text texts[] = {
        Text("Server is unreachable"),
        Text("Port is unreachable"),
        Text("Connection timeout"),
        Text("VPN bind failed"),
        Text("Point-to-point protocol failed"),
        Text("Failed to set a route"),
        Text("User login failed"),
        Text("User access is denied at this time"),
        Text("User has been blocked"),
        Text("Invalid server certificate"),
        Text("Unknown client"),
        Text("Server has been blocked"),
        Text("No free licenses in the database"),
        Text("Multiple connections are not allowed"),
        Text("Too many connections"),
        Text("TCP connections are not allowed"),
        Text("Server certificate chain validation failed"),
        Text("Failed to check validation value"),
        Text("Root certificate has not been found"),
        Text("Client certificate has expired or is not yet valid"),
        Text("User certificate has been revoked"),
        Text("Decryption failed"),
        Text("MAC check failed"),
        unknown_error,  // UpdateSeedFail
        Text("IP negotiation failed"),
        Text("Disconnected by the server"),
        Text("Server is not responding"),
        Text("Inactivity timeout"),
        Text("Internal non-fatal error"),
        Text("Internal fatal error"),
        Text("CRL or root certificate parsing failed"),
        Text("Login failed on the proxy server"),
        Text("Proxy server timeout"),
        unknown_error,
        Text("Trusted Boot Firmware \"Varnak\" is required"),
        Text("Trusted Boot Firmware \"Varnak\" is required but the requirement can be ignored"),
    };
    return textOf(error, texts, unknown_error);
}

std::string k3proto_enum_string(K3Proto::Transport transport) {
    return K3Proto::enumToString(transport);
}

std::string k3proto_enum_string(K3Proto::ProxyAuth auth) {
    return K3Proto::enumToString(auth);
}

std::string k4proto_enum_string(k4proto::Errors error) {
    static constexpr Text texts[] = {
        unknown_error,  // NoError
        Text("Server is unreachable"),
        Text("Port is unreachable"),
        Text("Connection timeout"),
        Text("User login failed"),
        Text("Server certificate chain validation failed"),
        Text("Failed to check validation value"),
        Text("Root certificate has not been found"),
        Text("Client certificate has expired or is not yet valid"),
        Text("Decryption failed"),
        Text("Failed to update seed"),
        Text("IP negotiation failed"),
        Text("TLS negotiation failed"),
        Text("Disconnected by the server"),
        Text("Server is not responding"),
        Text("Inactivity timeout"),
        Text("Internal non-fatal error"),
        Text("Internal fatal error"),
        Text("CRL or root certificate parsing failed"),
        Text("User certificate has been revoked"),
        Text("Root certificate has been revoked"),
        Text("Server certificate has been revoked"),
        Text("Login failed on the proxy server"),
        Text("Proxy server timeout"),
        Text("Random number generator is broken"),
        unknown_error,  // NeedOTP, which the user sees as a question
        two_factor_auth_error,
    };
    return textOf(error, texts, unknown_error);
}

std::string k4proto_enum_string(k4proto::ConnectingStage stage) {
    using enum k4proto::ConnectingStage;
    switch (stage) {
        case Initial:
            return Text("Preparing for the connection")();
        case Connecting:
            return Text("Establishing the connection")();
        case VerifyServer:
            return Text("Verifying the server")();
        case WebsocketConnected:
            return Text("Establishing the underlying connection")();
        case ConfiguringNetwork:
            return Text("Configuring the network")();
        case VpnConnectionUp:
            return Text("Establishing the VPN connection")();
        case Disconnecting:
            return Text("Shutting down the connection")();
        case Reconnecting:
            return Text("Reconnecting")();
        case Idle:
            return "Idle";
        case OtpRequested:
            break;
    }
    return {};
}

std::string packet(bool received, int length, std::uint32_t protocol, std::uint32_t sourceAddress,
                   std::uint32_t sourcePort, std::uint32_t destinationAddress,
                   std::uint32_t destinationPort) {
    const std::string_view name = proto_name(protocol);
    const auto end = [&](std::uint32_t address, std::uint32_t port) {
        const std::string text = ip_address(address);
        return name == "TCP" || name == "UDP" ? text + ":" + std::to_string(port) : text;
    };
    return (received ? Text("Received packet") : Text("Transmitted packet"))() +
           (": LEN=" + std::to_string(length)) + ", PROTO=" + std::string(name) + ", " +
           end(sourceAddress, sourcePort) + "->" + end(destinationAddress, destinationPort) + "\n";
}

}  // namespace kvr::messages
