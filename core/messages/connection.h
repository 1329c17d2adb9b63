// Connections to access servers: their course, their parameters, their statistics.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Connecting and disconnecting
inline constexpr auto wait_previous_disconnection =
    Text("Awaiting for the previous connection close");
inline constexpr auto timeout_previous_disconnection =
    Text("Timeout while waiting for previous connection finish");
inline constexpr auto action_timeout_expired = Text("User action timeout expired");
inline constexpr auto network_setup_error = Text("Failed to set up the connection parameters");
inline constexpr auto received_cert_not_allowed =
    Text("Received certificate has not been found in allowed");
inline constexpr auto error_mtu_invalid = Text("MTU value is invalid");
inline constexpr auto error_iki = Text("Failed to read the key data");
inline constexpr auto already_connected =
    Text("Connection to the access server has been already established");
inline constexpr auto cannot_connect = Text("Failed to establish a connection");
inline constexpr auto no_connection =
    Text("Connection to the access server has not been established");
inline constexpr auto shall_disconnect = Text("Connection will be broken");
inline constexpr auto disconnected = Text("Disconnection completed");

KVR_API std::string connecting(const std::string& server, unsigned short port);
KVR_API std::string connecting(unsigned int address, unsigned short port);
KVR_API std::string connect_command(const std::string& profile, const std::string& server,
                                    unsigned short port);
/// `address` is the number of the chosen one, -1 when all are to be tried.
KVR_API std::string connect_command(const std::string& user, const std::string& profile,
                                    int address);
KVR_API std::string connected(const std::string& server);
/// The names are those of the certificate that the server shows.
KVR_API std::string untrusted_server_question(const std::string& server, const std::string& subject,
                                              const std::string& issuer);
KVR_API std::string connection_lost(const std::string& reason);
KVR_API std::string reconnecting(unsigned int attempt, const std::string& server,
                                 const std::string& reason);
KVR_API std::string disconnecting_user(const std::string& server);
KVR_API std::string disconnecting_user(unsigned int address);

// A tunnel belongs to one user of the computer
inline constexpr auto multi_login = Text("The operation system is used by multiple users");
inline constexpr auto user_changed = Text("Current user of the operation system has been changed");

KVR_API std::string multi_login_disconnect();
KVR_API std::string multi_login_cannot_connect();
KVR_API std::string user_changed_disconnect();
KVR_API std::string user_changed_cannot_connect();

// Parameters
inline constexpr auto connections = Text("Connections");
inline constexpr auto connection_parameters = Text("Connection parameters");
inline constexpr auto default_parameters = Text("Default parameters");
inline constexpr auto connection_type = Text("Connection type");
inline constexpr auto connection_type_cert = Text("using a certificate");
inline constexpr auto connection_type_log_pass = Text("using a login and a password");
inline constexpr auto server_address = Text("Access server address");
inline constexpr auto server_port = Text("Access server connection port");
inline constexpr auto connection_protocol = Text("Connection protocol");
inline constexpr auto local_port = Text("Local port");
inline constexpr auto log_traffic = Text("Log traffic");
inline constexpr auto ctc = Text("Connection tries count");
inline constexpr auto cti = Text("Connection tries interval");
inline constexpr auto rol = Text("Reconnect on connection loss");
inline constexpr auto dot = Text("Disconnect on timeout");
inline constexpr auto du = Text("Forbid unprotected connections");
inline constexpr auto proxy = Text("Proxy");
inline constexpr auto proxy_address = Text("Address");
inline constexpr auto proxy_port = Text("Port");
inline constexpr auto proxy_auth = Text("Authentication type");
inline constexpr auto proxy_login = Text("Login");

/// Generation of an access server: 3 or 4.
KVR_API std::string ras_version(int version);

// Statistics
inline constexpr auto connection = Text("Connection to the access server");
inline constexpr auto connections_stats = Text("Established connections");

KVR_API std::string connected_by(const std::string& user);
KVR_API std::string transmitted(unsigned long long bytes, unsigned long long packets);
KVR_API std::string received(unsigned long long bytes, unsigned long long packets);

}  // namespace kvr::messages
