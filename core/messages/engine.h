// The tunnel engines' states and errors in words, and a line for each packet in the traffic log.
#pragma once

#include <cstdint>
#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace K3Proto {
enum class Status : std::uint32_t;
enum class ConnectingStage : std::uint32_t;
enum class Error : std::uint32_t;
enum class Transport : std::uint32_t;
enum class ProxyAuth : std::uint32_t;
}  // namespace K3Proto

namespace k4proto {
enum class Errors : std::uint32_t;
enum class ConnectingStage : std::uint32_t;
}  // namespace k4proto

namespace kvr::messages {

inline constexpr auto two_factor_auth_error = Text("Two-factor authentification error");
inline constexpr auto one_time_code_missing = Text("No one-time code has been entered");
inline constexpr auto otp_timeout_expired = Text("Session terminanted by timeout");

KVR_API std::string k3proto_enum_string(K3Proto::Status status);
KVR_API std::string k3proto_enum_string(K3Proto::ConnectingStage stage);
KVR_API std::string k3proto_enum_string(K3Proto::Error error);
// The names of the settings, in every language.
KVR_API std::string k3proto_enum_string(K3Proto::Transport transport);
KVR_API std::string k3proto_enum_string(K3Proto::ProxyAuth auth);

KVR_API std::string k4proto_enum_string(k4proto::Errors error);
/// Empty for a stage that the user sees otherwise.
KVR_API std::string k4proto_enum_string(k4proto::ConnectingStage stage);

/// With a line end. Addresses as in ip_address; only TCP and UDP show their ports.
KVR_API std::string packet(bool received, int length, std::uint32_t protocol,
                           std::uint32_t sourceAddress, std::uint32_t sourcePort,
                           std::uint32_t destinationAddress, std::uint32_t destinationPort);

}  // namespace kvr::messages
