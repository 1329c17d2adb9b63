#include "common/keyfile.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <string>

#include "common/hex.h"
#include "common/installed.h"
#include "common/text.h"

namespace kvr::keyfile {
namespace {

struct KeyFile {
    std::string path;
    std::map<std::string, std::string, std::less<>> values;
};

/// False when there is no such file. A file that is there but cannot be read must not be passed
/// over: the next one may hold other keys.
bool load(const char* path, KeyFile& file) {
    errno = 0;
    std::ifstream in(path);
    if (!in) {
        if (errno == ENOENT) return false;
        throw Error(std::string(path) + ": " + std::strerror(errno));
    }
    file.path = path;
    for (std::string line; std::getline(in, line);) {
        const std::string_view entry = trim(line);
        if (entry.empty() || entry.front() == '#') continue;
        const auto equals = entry.find('=');
        if (equals == entry.npos) throw Error(file.path + ": a line without \"=\"");
        file.values.insert_or_assign(std::string(trim(entry.substr(0, equals))),
                                     std::string(trim(entry.substr(equals + 1))));
    }
    return true;
}

KeyFile find() {
    KeyFile file;
    if (const char* path = secure_getenv("KVR_KEYS_FILE")) {
        if (!load(path, file)) throw Error(std::string(path) + ": no such key file");
        return file;
    }
    std::string missing = "/etc/kvr/keys.conf";
    if (load(missing.c_str(), file)) return file;
    for (const auto& share : installedShares()) {
        const std::string path = share / "kvr/keys.conf";
        if (load(path.c_str(), file)) return file;
        missing += ", " + path;
    }
    throw Error("no key file: " + missing);
}

const KeyFile& keyFile() {
    // Never destroyed: static objects may still decrypt while the process ends.
    static const KeyFile& file = *new KeyFile(find());
    return file;
}

std::string_view value(std::string_view name) {
    const KeyFile& file = keyFile();
    const auto entry = file.values.find(name);
    if (entry == file.values.end()) throw Error(file.path + ": no key " + std::string(name));
    return entry->second;
}

[[noreturn]] void refuse(std::string_view name, const std::string& expected) {
    throw Error(keyFile().path + ": key " + std::string(name) + " is not " + expected);
}

}  // namespace

void demand() {
    keyFile();
}

std::string_view text(std::string_view name, std::size_t length) {
    const std::string_view found = value(name);
    if (found.size() != length) refuse(name, std::to_string(length) + " characters long");
    return found;
}

void read(std::string_view name, std::span<std::uint8_t> out) {
    if (!decodeHex(value(name), out))
        refuse(name, std::to_string(out.size()) + " bytes in hexadecimal");
}

}  // namespace kvr::keyfile
