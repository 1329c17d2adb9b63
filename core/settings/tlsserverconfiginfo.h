// What a user holds of the configuration of each TLS gateway.
#pragma once

#include <cstdint>
#include <list>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct KVR_API TlsServerConfigInfoItem {
    std::uint64_t tlsServerId = 0;
    std::string updateCertName;  // certificate that signs the gateway's updates
    std::string configHash;
    bool isConfigActual = true;

    static nlohmann::json toJson(const TlsServerConfigInfoItem& item);
    static bool fromJson(const nlohmann::json& value, TlsServerConfigInfoItem& item);
    static std::span<const settings::Field<TlsServerConfigInfoItem>> fields();
};

class KVR_API TlsServerConfigInfo : public ISettings<std::list<TlsServerConfigInfoItem>> {
public:
    explicit TlsServerConfigInfo(const std::string& user) : ISettings(user) {}
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    /// False, and nothing changed, when there is no list.
    bool fromJson(const nlohmann::json& value) override;
};
