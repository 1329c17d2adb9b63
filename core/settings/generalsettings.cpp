/*
 * Keeps the general settings in one system-wide JSON file. A single table pairs JSON keys with
 * members of the record and serves both directions, so a new setting needs a member and an entry
 * here. SettingsFile does the loading and saving and calls getPath, toJson and fromJson for it.
 */
#include "core/settings/generalsettings.h"

#include "core/settings/fields.h"

using Data = GeneralSettingsData;

std::span<const settings::Field<Data>> Data::fields() {
    // Static storage keeps the table alive after the return, which the span needs because it owns
    // nothing.
    static constexpr settings::Field<Data> fields[] = {
        {"keys_warning_expiration_days", &Data::keys_warning_expiration_days},
        {"cert_warning_expiration_days", &Data::cert_warning_expiration_days},
        {"cert_ask_for_adding", &Data::cert_ask_for_adding},
        {"cert_check_against_crl", &Data::cert_check_against_crl},
        {"crl_allowed_expiration_days", &Data::crl_allowed_expiration_days},
        {"crl_auto_update", &Data::crl_auto_update},
        {"crl_update_period", &Data::crl_update_period},
    };
    return fields;
}

std::string GeneralSettings::getPath() const {
    return "/etc/kvr/settings-general.json";
}

nlohmann::json GeneralSettings::toJson() const {
    return settings::writeFields(data_);
}

bool GeneralSettings::fromJson(const nlohmann::json& value) {
    settings::readFields(value, data_);
    return true;
}
