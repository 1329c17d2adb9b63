// Older records of three settings files, for the programs that use them. They log nothing.
//
// Files and keys are those of the classes in core/settings/; some defaults differ, and keys that
// came later are neither read nor written.
#pragma once

#include "common/api.h"
#include "core/settings/generalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"

namespace settings {

using ::unjson;

struct KVR_API General : GeneralSettingsData {
    General() { cert_ask_for_adding = false; }

    std::string getPath() const;
    nlohmann::json toJson() const;
    bool fromJson(const nlohmann::json& value);
    /// False when the text is no JSON, or at a value of the wrong type.
    bool fromText(const std::string& text);
};

struct KVR_API Proxy : ProxySettingsData {
    std::string getPath() const;
    nlohmann::json toJson() const;
    bool fromJson(const nlohmann::json& value);
    bool fromText(const std::string& text);

    /// From the variable "http_proxy" for the scheme "http". Throws when it is not set, or is not a
    /// proxy.
    static Proxy fromSystem(const std::string& scheme);
};

struct KVR_API GUI : GuiSettingsData {
    explicit GUI(const std::string& home) : home(home) { auto_start = true; }

    std::string getPath() const;
    nlohmann::json toJson() const;
    bool fromJson(const nlohmann::json& value);
    /// Reads the INI form too, and then rewrites the file as JSON.
    bool fromText(const std::string& text);
    /// False without a section "settings", too.
    bool fromIni(const std::string& text);

    std::string home;
};

/// Reads a record from its file.
template <typename Record>
KVR_API bool load(Record& record);

/// Replaces the record's file, which keeps its owner and mode.
template <typename Record>
KVR_API bool save(const Record& record);

}  // namespace settings
