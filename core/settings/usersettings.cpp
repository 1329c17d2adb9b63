/*
 * Keeps a user's resources and tunnels as JSON in that user's tree. Both are lists of the same
 * Resource type, so one small table of keys and member pointers drives reading and writing alike.
 * A second table describes the fields of a single Resource.
 */
#include "core/settings/usersettings.h"

#include "core/settings/fields.h"
#include "core/users/personals.h"

namespace {

// Another list of resources needs an entry here, but files without its key then fail to load,
// because fromJson requires all the keys.
constexpr struct {
    const char* key;
    std::list<Resource> UserSettingsData::*list;
} lists[] = {
    {"resources", &UserSettingsData::resources},
    {"tunnels", &UserSettingsData::tunnels},
};

}  // namespace

std::span<const settings::Field<Resource>> Resource::fields() {
    static constexpr settings::Field<Resource> fields[] = {
        {"id", &Resource::id},
        {"type", &Resource::type},
        {"name", &Resource::name},
        {"host", &Resource::host},
        {"tlsServerId", &Resource::tlsServerId},
        {"hostForHandshake", &Resource::hostForHandshake},
        {"remotePort", &Resource::remotePort},
        {"localPort", &Resource::localPort},
        {"isStartPage", &Resource::isStartPage},
        {"isFavorite", &Resource::isFavorite},
        {"description", &Resource::description},
    };
    return fields;
}

nlohmann::json Resource::toJson(const Resource& resource) {
    return settings::writeFields(resource);
}

bool Resource::fromJson(const nlohmann::json& value, Resource& resource) {
    settings::readFields(value, resource);
    return true;
}

std::string UserSettings::getPath() const {
    return Personals(user_, "").ProtectedResourcesPath();
}

nlohmann::json UserSettings::toJson() const {
    nlohmann::json object;
    // The member pointer picks the list out of data_, so "resources" writes data_.resources.
    for (const auto& [key, list] : lists) object[key] = settings::writeList(data_.*list);
    return object;
}

bool UserSettings::fromJson(const nlohmann::json& value) {
    for (const auto& [key, list] : lists) {
        (data_.*list).clear();
        // Throws when the key is absent, with the lists handled so far already changed: without
        // "tunnels", the resources are the new ones and the tunnels are empty.
        settings::readList(value.at(key), data_.*list);
    }
    return true;
}
