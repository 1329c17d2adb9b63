/*
 * Keeps a user's list of gateway configuration states as JSON in that user's tree, at a path that
 * Personals derives from user_. The list is the record itself, stored under one key of an object,
 * and its items have their own table of fields.
 */
#include "core/settings/tlsserverconfiginfo.h"

#include "core/settings/fields.h"
#include "core/users/personals.h"

using Item = TlsServerConfigInfoItem;

namespace {

constexpr const char* configInfo = "configInfo";

}  // namespace

std::span<const settings::Field<Item>> Item::fields() {
    static constexpr settings::Field<Item> fields[] = {
        {"tlsServerId", &Item::tlsServerId},
        {"updateCertName", &Item::updateCertName},
        {"isConfigActual", &Item::isConfigActual},
        {"configHash", &Item::configHash},
    };
    return fields;
}

nlohmann::json Item::toJson(const Item& item) {
    return settings::writeFields(item);
}

bool Item::fromJson(const nlohmann::json& value, Item& item) {
    settings::readFields(value, item);
    return true;
}

std::string TlsServerConfigInfo::getPath() const {
    return Personals(user_, "").TlsServerConfigInfoPath();
}

nlohmann::json TlsServerConfigInfo::toJson() const {
    return {{configInfo, settings::writeList(data_)}};
}

bool TlsServerConfigInfo::fromJson(const nlohmann::json& value) {
    const auto list = value.find(configInfo);
    // Checked before clear, so the record keeps its list when the key is absent.
    // SettingsFile::load reports such a file as Damaged.
    if (list == value.end()) return false;
    data_.clear();
    settings::readList(*list, data_);
    return true;
}
