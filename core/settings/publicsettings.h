// The TLS gateways that this machine may use.
#pragma once

#include <cstdint>
#include <list>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct KVR_API TlsServer {
    std::uint64_t tlsServerId = 0;  // by which users' settings refer to the gateway
    std::string name;
    std::string host;

    static nlohmann::json toJson(const TlsServer& server);
    static bool fromJson(const nlohmann::json& value, TlsServer& server);
    static std::span<const settings::Field<TlsServer>> fields();
};

struct PublicSettingsData {
    std::list<TlsServer> servers;
};

class KVR_API PublicSettings : public ISettings<PublicSettingsData> {
public:
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    /// Throws when there is no list.
    bool fromJson(const nlohmann::json& value) override;
};
