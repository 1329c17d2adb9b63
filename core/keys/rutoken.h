// The file system of a Rutoken card.
//
// A path has four hexadecimal digits for each step: 3f003010B000 is the file B000 in the directory
// 3010 of the root, 3f00.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/secret.h"
#include "k3crypto/auth/seccontainer.h"
#include "platform/opensc.h"

/// At most one card. Everything but the static functions needs a login.
class RuToken {
public:
    RuToken() = default;
    RuToken(const RuToken&) = delete;
    RuToken& operator=(const RuToken&) = delete;
    ~RuToken() { logout(); }

    /// Serial numbers of the cards that are present.
    static std::vector<std::string> readerList();
    static std::string printableName(const std::string& serial) {
        return "Rutoken [" + serial + "]";
    }

    bool login(const std::string& serial, std::string_view pin);
    void logout();
    /// Any program that logs out does so for all others. To be called before something changes.
    bool renewLogin();

    /// Keeps all others off the card, which has one current directory for everybody.
    class Turn {
    public:
        explicit Turn(const RuToken& token);
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;
        ~Turn();

    private:
        platform::opensc::Card* const card_;
    };

    // What the card refuses is logged.

    /// A whole file. Nothing for one that is missing or empty.
    std::optional<SecContainer> cat(const std::string& path);
    /// Of a file; 0 for one that is missing.
    std::size_t size(const std::string& path);
    /// Overwrites a file, which may be larger: the rest becomes zeros.
    bool cp(const SecContainer& data, const std::string& path);
    /// A directory in which everybody may do everything.
    bool mkdir(const std::string& path);
    /// A file for which everything takes the PIN.
    bool create(const std::string& path, std::size_t size);
    bool rm(const std::string& path);
    /// The last steps of the paths in a directory.
    std::optional<std::vector<std::string>> ls(const std::string& path, bool dirsOnly);

private:
    struct FreeFile {
        void operator()(platform::opensc::File* file) const;
    };
    using File = std::unique_ptr<platform::opensc::File, FreeFile>;

    bool findCard(const std::function<bool()>& wanted);
    std::string getSerial() const;
    File select(const std::string& path);
    bool make(const std::string& path, unsigned type, std::size_t size, unsigned method,
              unsigned long reference);

    std::string serial_;  // while logged in
    kvr::Secret pin_;     // as long as the card takes it
    platform::opensc::Context* context_ = nullptr;
    platform::opensc::Card* card_ = nullptr;
};
