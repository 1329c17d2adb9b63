// The settings files: JSON, system-wide under /etc/kvr or in a user's own tree.
//
// A class for each file names its path and turns its record into JSON and back. Only the service
// writes the system-wide ones.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <utility>

#include "common/api.h"

enum class LoadResult {
    Loaded,
    Missing,  ///< or empty
    Damaged,  ///< there is a file, but not one that can be read: saving would destroy it
};

/// What all settings files have in common. Failures are logged for debugging.
class KVR_API SettingsFile {
public:
    virtual ~SettingsFile() = default;
    virtual std::string getPath() const = 0;
    virtual nlohmann::json toJson() const = 0;
    /// Takes over what the value holds; everything else stays. Throws at a member of the wrong
    /// type, with what comes before it already taken over.
    virtual bool fromJson(const nlohmann::json& value) = 0;

    LoadResult load();
    bool loadConfig() { return load() == LoadResult::Loaded; }
    /// Loads it before a change. The log tells everybody which file somebody has to mend.
    bool isDamaged();
    /// Replaces the file whole or not at all, and gives it to its user.
    bool saveConfig() const;

protected:
    explicit SettingsFile(std::string user) : user_(std::move(user)) {}

    std::string user_;  // who owns the file; empty for a system-wide one
};

template <typename Data>
class ISettings : public SettingsFile {
public:
    virtual void setData(const Data& data) { data_ = data; }
    Data getData() const { return data_; }

protected:
    explicit ISettings(std::string user = {}) : SettingsFile(std::move(user)) {}

    Data data_;  // starts with the defaults
};

/// Reads one member of an object. False, and the field unchanged, when it is absent, null or a
/// number that the field cannot hold. Throws when it is of the wrong type. 64 bits are
/// std::uint64_t: with another type of that size, the library takes `true` for a number.
template <typename T>
KVR_API bool unjson(const nlohmann::json& object, const char* key, T& field);

namespace settings {
template <typename Record>
struct Field;  // see core/settings/fields.h
}
