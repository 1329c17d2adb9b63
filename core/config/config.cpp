#include "core/config/config.h"

#include <sys/stat.h>

#include <system_error>

#include "core/config/xml.h"
#include "core/users/safefile.h"

SystemConfig::SystemConfig(const std::string& folder) : sysPath_(folder + "/cfg") {
    struct stat status;
    if (stat(sysPath_.c_str(), &status) == 0) return;
    // Whoever may not write there leaves it to the next process.
    std::string content;
    try {
        content = safefile::readFile(folder + "/defconfig");
    } catch (const std::system_error&) {
    }
    try {
        safefile::replaceFile(sysPath_, content);
    } catch (const std::system_error&) {
    }
}

int SystemConfig::GetRngType() const {
    XML(sysPath_).Load();
    return 0;
}

XML Config::load() const {
    XML xml(cfgPath_);
    xml.Load();
    return xml;
}

XML Config::change() const {
    XML xml(cfgPath_);
    xml.Lock();
    xml.Load();
    return xml;
}

bool Config::IsDamaged() const {
    return load().IsDamaged();
}

void Config::store(XML& xml) {
    xml.Store(0600);  // proxy passwords are in plain text
}
