// How keys, certificates and revocation lists are checked on this machine.
#pragma once

#include <cstdint>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct GeneralSettingsData {
    std::uint32_t keys_warning_expiration_days = 14;  // how early the user is warned
    std::uint32_t cert_warning_expiration_days = 14;
    bool cert_ask_for_adding = true;  // before the certificate of another server is added
    bool cert_check_against_crl = true;
    std::uint32_t crl_allowed_expiration_days = 0;  // a list may be out of date for so long
    bool crl_auto_update = true;
    std::uint32_t crl_update_period = 12;  // hours

    static std::span<const settings::Field<GeneralSettingsData>> fields();
};

class KVR_API GeneralSettings : public ISettings<GeneralSettingsData> {
public:
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    bool fromJson(const nlohmann::json& value) override;
};
