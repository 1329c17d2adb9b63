// One local user: the login name, the user id and where that user's files are.
//
// Constructing one for an existing user makes sure that the ".kvr" tree in the home directory
// exists, belongs to the user and holds a profile store.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <list>
#include <string>
#include <utility>

#include "common/api.h"

struct passwd;

class KVR_API Personals {
public:
    using UidLimits =
        std::pair<std::uint32_t, std::uint32_t>;  // first and last id of ordinary users

    Personals();  // the process's real user
    /// `base` moves the two key stores, for instance to a removable disk. An unknown user gives an
    /// empty record with the id -1, and nothing is created.
    Personals(const std::string& user, const std::string& base);
    Personals(const passwd* entry, const std::string& base);

    const std::string& Username() const { return username_; }
    const std::string& KeyPath() const { return keyPath_; }
    const std::string& KeyResPath() const { return keyResPath_; }
    const std::string& SeedPath() const { return seedPath_; }
    const std::string& CfgPath() const { return cfgPath_; }
    const std::string& Dp64Path() const { return dp64Path_; }
    const std::string& LogPath() const { return logPath_; }
    const std::string& GuiSettingsPath() const { return guiSettingsPath_; }
    const std::string& ProtectedResourcesPath() const { return protectedResourcesPath_; }
    const std::string& TlsServerConfigInfoPath() const { return tlsServerConfigInfoPath_; }
    const std::string& SeedFilePath() const { return seedFilePath_; }
    std::int32_t Uid() const { return uid_; }

    void Setup(const std::string& home);

    static std::string HomeDir(const std::string& user);  // empty: the process's real user
    static bool IsRoot();
    /// Root, and the ordinary users. Looking for their homes may take for ever, when those are on a
    /// server that is gone.
    static std::list<std::string> Users(bool onlyWithHome = true);
    static UidLimits getUidLimits(int mode);
    static UidLimits getUidLimitsCompat(int& error, int mode);
    static bool checkUserPassword(const std::string& user, const std::string& password);
    static bool userIsAdmin(const std::string& user);
    static bool IsModifyMode() { return true; }

private:
    std::string username_, keyPath_, keyResPath_, seedPath_, cfgPath_, dp64Path_, logPath_,
        guiSettingsPath_, protectedResourcesPath_, tlsServerConfigInfoPath_, seedFilePath_;
    std::int32_t uid_ = -1;
};
