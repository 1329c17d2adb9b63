/*
 * Keeps the list of TLS gateways in a system-wide JSON file. The file is an object with the list
 * under one key, and TlsServer has its own table of fields for the entries. Reading replaces the
 * whole list in the record.
 */
#include "core/settings/publicsettings.h"

#include "core/settings/fields.h"

namespace {

constexpr const char* servers = "servers";

}  // namespace

std::span<const settings::Field<TlsServer>> TlsServer::fields() {
    static constexpr settings::Field<TlsServer> fields[] = {
        {"tlsServerId", &TlsServer::tlsServerId},
        {"name", &TlsServer::name},
        {"host", &TlsServer::host},
    };
    return fields;
}

nlohmann::json TlsServer::toJson(const TlsServer& server) {
    return settings::writeFields(server);
}

bool TlsServer::fromJson(const nlohmann::json& value, TlsServer& server) {
    settings::readFields(value, server);
    return true;
}

std::string PublicSettings::getPath() const {
    return "/etc/kvr/tls-servers.json";
}

nlohmann::json PublicSettings::toJson() const {
    return {{servers, settings::writeList(data_.servers)}};
}

bool PublicSettings::fromJson(const nlohmann::json& value) {
    // Cleared before the lookup, so the old list is gone even when at throws because the key is
    // absent.
    data_.servers.clear();
    settings::readList(value.at(servers), data_.servers);
    return true;
}
