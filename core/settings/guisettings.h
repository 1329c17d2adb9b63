// What a user prefers in the graphical client. The file is called settings.conf, but holds JSON.
#pragma once

#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct GuiSettingsData {
    int color_theme = 0;  // 0: light, 1: dark
    bool auto_connect = false;
    bool minimize_on_start = true;
    bool auto_disconnect = false;  // when the client is closed
    bool auto_start = false;       // when the user logs in
    bool confirm_connection_reset = true;
    bool use_magma = false;
    bool use_grasshopper = false;  // Kuznyechik

    static std::span<const settings::Field<GuiSettingsData>> fields();
};

class KVR_API GuiSettings : public ISettings<GuiSettingsData> {
public:
    explicit GuiSettings(const std::string& user) : ISettings(user) {}
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    bool fromJson(const nlohmann::json& value) override;
};
