#include "core/messages/connection.h"

#include "common/text.h"
#include "core/messages/general.h"

namespace kvr::messages {

namespace {

double megabytes(unsigned long long bytes) {
    return static_cast<double>(bytes) / (1024 * 1024);
}

}  // namespace

std::string connecting(const std::string& server, unsigned short port) {
    return fill("Establishing a connection to the access server [%s:%u]", {server, port});
}

std::string connecting(unsigned int address, unsigned short port) {
    return connecting(ip_address(address), port);
}

std::string connect_command(const std::string& profile, const std::string& server,
                            unsigned short port) {
    return fill("Connect %s to access server %s:%u", {profile, server, port});
}

std::string connect_command(const std::string& user, const std::string& profile, int address) {
    return fill("<%s> Connect %s to access server (connection index: %d)",
                {user, profile, address});
}

std::string connected(const std::string& server) {
    if (server.empty()) return Text("Connection established")();
    return fill("Connection to %s established", {server});
}

std::string untrusted_server_question(const std::string& server, const std::string& subject,
                                      const std::string& issuer) {
    return fill(
        "Access server %s shows the certificate of \"%s\", issued by \"%s\". It cannot be "
        "trusted to be the right one. Connect all the same?",
        {server, shownName(subject), shownName(issuer)});
}

std::string connection_lost(const std::string& reason) {
    return fill("Connection lost: %s", {reason});
}

std::string reconnecting(unsigned int attempt, const std::string& server,
                         const std::string& reason) {
    return fill("Reconnecting to the access server %s, try #%u: %s", {server, attempt, reason});
}

std::string disconnecting_user(const std::string& server) {
    return fill("Disconnecting from the access server %s by user command", {server});
}

std::string disconnecting_user(unsigned int address) {
    return disconnecting_user(ip_address(address));
}

std::string multi_login_disconnect() {
    return joined(multi_login, shall_disconnect);
}

std::string multi_login_cannot_connect() {
    return joined(multi_login, cannot_connect);
}

std::string user_changed_disconnect() {
    return joined(user_changed, shall_disconnect);
}

std::string user_changed_cannot_connect() {
    return joined(user_changed, cannot_connect);
}

std::string ras_version(int version) {
    std::string text = Text("Access server version")();
    text += ": " + std::to_string(version);
    if (version == 3 || version == 4) text += ".X";
    return text;
}

std::string connected_by(const std::string& user) {
    return fill("Connection eshablished by %s", {user});
}

std::string transmitted(unsigned long long bytes, unsigned long long packets) {
    return fill("transmitted %llu packets, %.2f MB", {packets, megabytes(bytes)});
}

std::string received(unsigned long long bytes, unsigned long long packets) {
    return fill("received %llu packets, %.2f MB", {packets, megabytes(bytes)});
}

}  // namespace kvr::messages
