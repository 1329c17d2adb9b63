// Files from servers, and revocation lists above all.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Why nothing came
inline constexpr auto resolving_failed = Text("Failed to resolve hostname");
inline constexpr auto socket_failed = Text("Failed to create socket");
inline constexpr auto connecting_failed = Text("Failed to connect to server");
inline constexpr auto transmitting_failed = Text("Failed to transmit request");
inline constexpr auto receiving_failed = Text("Failed to receive response");
inline constexpr auto proxy_connecting_failed = Text("Failed to connect to proxy server");
inline constexpr auto proxy_login_failed = Text("Failed to authenticate on proxy server");

// TLS
inline constexpr auto ssl_context_failed = Text("Failed to create SSL context");
inline constexpr auto ssl_failed = Text("Failed to create SSL");
inline constexpr auto ssl_socket_failed = Text("Failed to set socket");
inline constexpr auto ssl_server_name_failed = Text("Failed to set server name");
inline constexpr auto ssl_cipher_failed = Text("Failed to set cipher");
inline constexpr auto ssl_connecting_failed = Text("Failed to create SSL connection");

/// What came from a TLS gateway.
KVR_API std::string downloaded_resources(int count, const std::string& server);

}  // namespace kvr::messages
