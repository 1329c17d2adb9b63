#include "core/users/personals.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <fstream>
#include <mutex>

#include "core/users/safefile.h"
#include "platform/account.h"

using platform::Account;

namespace {

constexpr Personals::UidLimits defaultLimits{500, 60000};

bool exists(const char* path) {
    struct stat status;
    return stat(path, &status) == 0;
}

/// What a new profile store starts with; nothing when the system has no template.
std::string storeTemplate() try {
    return safefile::readFile("/etc/kvr/defconfig");
} catch (const std::system_error&) {
    return {};
}

/// The number after a key of login.defs, in which blanks do not count.
std::uint32_t readLimit(std::string text, std::uint32_t otherwise) {
    std::erase_if(text, [](unsigned char c) { return std::isspace(c); });
    unsigned long value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() ? static_cast<std::uint32_t>(value) : otherwise;
}

}  // namespace

Personals::Personals() : Personals(Account(getuid()).get(), "") {}

Personals::Personals(const std::string& user, const std::string& base)
    : Personals(Account(user).get(), base) {}

Personals::Personals(const passwd* entry, const std::string& base) {
    if (!entry) return;
    const std::string home = entry->pw_dir;
    username_ = entry->pw_name;
    uid_ = static_cast<std::int32_t>(entry->pw_uid);
    keyPath_ = (base.empty() ? home : base) + "/.kvr/key";
    keyResPath_ = keyPath_ + "/res";
    seedPath_ = home + "/.kvr/seed";
    Setup(home);
}

void Personals::Setup(const std::string& home) {
    const std::string tree = home + "/.kvr";
    cfgPath_ = tree + "/cfg";
    dp64Path_ = tree + "/dp64";
    logPath_ = tree + "/kvr.log";
    guiSettingsPath_ = tree + "/settings.conf";
    protectedResourcesPath_ = tree + "/protected-resources.json";
    tlsServerConfigInfoPath_ = tree + "/tls-server-config-info.json";
    seedFilePath_ = tree + "/seed.dat";

    const safefile::Owner owner{static_cast<uid_t>(uid_)};
    for (const std::string& directory :
         {tree, tree + "/cert", tree + "/cert/user", tree + "/cert/as", tree + "/cert/crl",
          tree + "/cert/res", keyPath_, keyResPath_, seedPath_})
        safefile::ensureDir(directory, 0755, owner);

    // The store holds a proxy password in plain text: nobody else may read it.
    if (safefile::giveFile(cfgPath_, owner, 0700) || exists(cfgPath_.c_str())) return;
    try {
        safefile::createFile(cfgPath_, storeTemplate(), 0600, owner);
    } catch (const std::system_error&) {
        // Whoever opens the store learns that it is missing.
    }
}

std::string Personals::HomeDir(const std::string& user) {
    const Account account = user.empty() ? Account(getuid()) : Account(user);
    return account ? account->pw_dir : "";
}

bool Personals::IsRoot() {
    const Account account(getuid());
    return account ? account->pw_name == std::string("root") : getuid() == 0;
}

std::list<std::string> Personals::Users(bool onlyWithHome) {
    std::list<std::string> users;
    if (const Account root(0); root) users.emplace_back(root->pw_name);
    const auto [first, last] = getUidLimits(1);
    static std::mutex reading;  // all threads share one place in the list
    const std::lock_guard lock(reading);
    setpwent();
    while (const passwd* entry = getpwent()) {
        if (entry->pw_uid >= first && entry->pw_uid <= last &&
            (!onlyWithHome || exists(entry->pw_dir)))
            users.emplace_back(entry->pw_name);
    }
    endpwent();
    return users;
}

Personals::UidLimits Personals::getUidLimitsCompat(int& error, int mode) {
    error = 0;
    if (mode == 2) return defaultLimits;
    const char* path =
        mode == 1 ? "/opt/dolvika/var/install/save-config/etc/login.defs" : "/etc/login.defs";
    std::ifstream file(path);
    if (!file) {
        error = exists(path) ? EACCES : ENOENT;
        return defaultLimits;
    }
    UidLimits limits = defaultLimits;
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with("UID_MIN"))
            limits.first = readLimit(line.substr(7), defaultLimits.first);
        if (line.starts_with("UID_MAX"))
            limits.second = readLimit(line.substr(7), defaultLimits.second);
    }
    return limits;
}

Personals::UidLimits Personals::getUidLimits(int mode) {
    int error;
    const UidLimits system = getUidLimitsCompat(error, 0);
    if (mode != 1 && mode != 2) return system;
    const UidLimits saved = getUidLimitsCompat(error, 1);
    if (error) return system;
    return {std::min(system.first, saved.first), std::max(system.second, saved.second)};
}

bool Personals::checkUserPassword(const std::string& user, const std::string& password) {
    return platform::checkPassword(user, password);
}

bool Personals::userIsAdmin(const std::string& user) {
    return platform::isAdministrator(user);
}
