// The resources that a user reaches through TLS gateways.
#pragma once

#include <cstdint>
#include <list>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct KVR_API Resource {
    std::uint64_t id = UINT64_MAX;
    std::int32_t type = 1;  // 1: through the gateway's proxy, 2: a tunnel
    std::string name;
    std::string host;
    std::uint16_t remotePort = 0;
    std::uint16_t localPort = 0;
    std::string description;
    std::uint64_t tlsServerId = 0;
    std::string hostForHandshake;
    bool isStartPage = false;
    bool isFavorite = false;

    static nlohmann::json toJson(const Resource& resource);
    static bool fromJson(const nlohmann::json& value, Resource& resource);
    static std::span<const settings::Field<Resource>> fields();
};

struct UserSettingsData {
    std::list<Resource> resources;
    std::list<Resource> tunnels;
};

class KVR_API UserSettings : public ISettings<UserSettingsData> {
public:
    explicit UserSettings(const std::string& user) : ISettings(user) {}
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    /// Throws when one of the lists is missing.
    bool fromJson(const nlohmann::json& value) override;
};
