/*
 * Loads and saves settings files for the classes derived from SettingsFile. Loading reads the
 * text, parses it and hands it to fromJson; saving takes the value from toJson and replaces the
 * file. Exceptions on the way are logged and become a LoadResult or false. The unjson template
 * takes single members out of a JSON object and checks that numbers fit.
 */
#include "core/settings/isettings.h"

#include <sys/stat.h>

#include <cstdint>
#include <stdexcept>
#include <type_traits>

#include "common/json.h"
#include "core/log/log.h"
#include "core/users/safefile.h"
#include "platform/account.h"

using namespace kvr;
using nlohmann::json;

namespace {

/// What went wrong, for a line that names the file already.
std::string reason(const std::exception& error) {
    if (const auto* system = dynamic_cast<const std::system_error*>(&error))
        return system->code().message();
    // The parser quotes what it read last. That may be a password.
    const std::string text = error.what();
    // If the marker is absent, find returns npos and substr keeps the whole text.
    return text.substr(0, text.find("; last read: "));
}

/// Long lists fit. More is there to fill the memory of the service, which reads users' files.
void checkLength(const std::string& text) {
    // The shift binds tighter than the comparison, so the limit is 8 * 1,048,576 = 8,388,608
    // bytes, and a text of exactly that size still passes.
    if (text.size() > 8 << 20) throw std::length_error("more than 8 MB");
}

// False also for an unknown account or when stat fails. The order of the tests matters: account is
// checked before it is dereferenced, and stat fills status before it is read.
bool belongsTo(const platform::Account& account, const std::string& path) {
    struct stat status;
    return account && stat(path.c_str(), &status) == 0 && status.st_uid == account->pw_uid &&
           status.st_gid == account->pw_gid;
}

}  // namespace

LoadResult SettingsFile::load() {
    // Declared outside the try block so that the handlers can name the file.
    std::string path;
    try {
        path = getPath();
        const std::string text = safefile::readFile(path, safefile::treeOwner(path));
        // An empty text would fail in the parser and count as damaged, so it is sorted out first.
        if (text.empty()) return LoadResult::Missing;
        checkLength(text);
        if (fromJson(parseJson(text))) return LoadResult::Loaded;
        log::debug("Cannot parse settings from file \"%s\"") % path;
    } catch (const safefile::OpenError& error) {
        log::debug("Cannot open file \"%s\" for reading") % path;
        // Other causes, such as a denied permission, fall through to Damaged: the file may exist,
        // and saving over it would lose its content.
        if (error.code() == std::errc::no_such_file_or_directory) return LoadResult::Missing;
    } catch (const std::exception& error) {
        log::debug("Failed to load settings from file \"%s\": %s") % path % reason(error);
    }
    return LoadResult::Damaged;
}

bool SettingsFile::isDamaged() {
    // Missing counts as undamaged: the record keeps what it held, and a later saveConfig can
    // create the file.
    if (load() != LoadResult::Damaged) return false;
    log::error("Mend the settings file \"%s\", or move it away: it cannot be read") % getPath();
    return true;
}

bool SettingsFile::saveConfig() const {
    std::string path;
    try {
        path = getPath();
        const platform::Account account(user_);
        std::optional<safefile::Owner> owner;
        // Without an account the owner stays unset, and replaceFile is given none.
        if (account) owner = {account->pw_uid, account->pw_gid};
        // The text is complete and measured before the file is touched. A failure here, such as
        // dump throwing on a string that is not UTF-8, leaves the old file in place.
        const std::string text = toJson().dump(4);
        checkLength(text);
        safefile::replaceFile(path, text, 0644, owner);
        // A wrong owner is logged but does not make the save fail, as the content is already
        // written.
        if (!user_.empty() && !belongsTo(account, path))
            log::debug("Cannot change ownership of file \"%s\"") % path;
        log::debug("Saved settings to file \"%s\"") % path;
        return true;
    } catch (const safefile::OpenError&) {
        log::debug("Cannot open file \"%s\" for writing") % path;
    } catch (const std::exception& error) {
        log::debug("Failed to serialize settings to file \"%s\": %s") % path % reason(error);
    }
    return false;
}

template <typename T>
bool unjson(const json& object, const char* key, T& field) {
    // For a value that is not an object, find returns end(), so the member counts as absent.
    const auto member = object.find(key);
    if (member == object.end() || member->is_null()) return false;
    // Left to the library, a number too large for the field would be cut down silently. Here 70000
    // for a std::uint16_t leaves the field alone and returns false. A text or list in place of the
    // number goes on to get_to, which throws. bool is integral too, but has no range to check.
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>)
        if (member->is_number()) {
            const auto number = kvr::numberIn<T>(*member);
            field = number.value_or(field);
            return number.has_value();
        }
    member->get_to(field);
    return true;
}

// The body of the template is visible in this source file alone, so a field of another type needs
// its own line here to link.
template bool unjson(const json&, const char*, int&);
template bool unjson(const json&, const char*, std::uint16_t&);
template bool unjson(const json&, const char*, std::uint32_t&);
template bool unjson(const json&, const char*, std::uint64_t&);
template bool unjson(const json&, const char*, bool&);
template bool unjson(const json&, const char*, std::string&);
