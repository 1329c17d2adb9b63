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

// Revocation lists that users import
inline constexpr auto crl_import_unreadable =
    Text("Cannot import CRL from file \"%s\": Cannot open file");
inline constexpr auto crl_import_invalid =
    Text("Cannot import CRL from file \"%s\": File content is not valid");
inline constexpr auto crl_import_not_saved =
    Text("Cannot import CRL from file \"%s\": Cannot save CRL to storage");
inline constexpr auto crl_imported =
    Text("User \"%s\" imported CRL (issuer: \"%s\") from file \"%s\"");

// Revocation lists from distribution points
inline constexpr auto crl_downloaded = Text("Download the CRL <%s>: '%s'");
inline constexpr auto crl_download_failed = Text("Failed to download the CRL <%s>: %s");
inline constexpr auto crl_slow = Text("Some revocation lists take long to load");
inline constexpr auto crl_invalid = Text("file content is not valid");
inline constexpr auto crl_out_of_date = Text("CRL has expired or is not yet valid");
inline constexpr auto crl_store_failed = Text("unable to store CRL");
inline constexpr auto crl_not_stored = Text("failed to store CRL");
inline constexpr auto crl_metadata_failed = Text("failed to set CDP metadata");

}  // namespace kvr::messages
