// A user's seed for the random generator, kept between runs in ".kvr/seed.dat".
#pragma once

#include <cstdint>
#include <string>

#include "common/api.h"

class KVR_API EntropySeedSettings {
public:
    explicit EntropySeedSettings(const std::string& userName);
    EntropySeedSettings(const EntropySeedSettings&) = default;
    EntropySeedSettings& operator=(const EntropySeedSettings&) = default;
    ~EntropySeedSettings();  // wipes the seed

    std::string seed;            // 40 bytes
    std::int64_t timestamp = 0;  // when it was gathered, in seconds since 1970

    /// False when the file cannot be written; an older one is then still there.
    bool save() const;
    /// False when there is no seed that can be read. Neither field is of use then.
    bool load();

private:
    std::string userName_;
    std::string path_;
};
