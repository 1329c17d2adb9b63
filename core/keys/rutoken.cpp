#include "core/keys/rutoken.h"

#include <array>
#include <cstdio>
#include <mutex>
#include <string_view>

#include "core/keys/logins.h"
#include "core/log/log.h"

using namespace platform::opensc;

namespace {

constexpr int userPin = 2;  // its reference on the card

constinit std::mutex mutex;  // for the logins, and because OpenSC may not start twice at a time
Logins logins;

bool succeeded(const char* operation, const std::string& path, int result) {
    // Why a card refuses a PIN, such as a locked one, is what somebody will ask for.
    const bool isLogin = std::string_view(operation) == "login";
    if (result < 0)
        (isLogin ? kvr::log::error : kvr::log::debug)("rutoken: %s of %s failed; %s (%d)") %
            operation % path % library()->strerror(result) % result;
    return result >= 0;
}

std::string parent(const std::string& path) {
    return path.substr(0, path.size() - 4);
}
std::string lastStep(const std::string& path) {
    return path.substr(path.size() - 4);
}

}  // namespace

/// Connects the usable cards one by one, until one is wanted. That one stays connected.
bool RuToken::findCard(const std::function<bool()>& wanted) {
    if (!library()) return false;
    const Parameters parameters{.application = "kvr"};
    if (library()->context_create(&context_, &parameters) < 0) return false;
    const unsigned readers = library()->ctx_get_reader_count(context_);
    for (unsigned i = 0; i < readers; ++i) {
        Reader* reader = library()->ctx_get_reader(context_, i);
        const std::string_view name = reader->name;
        if (name.find("CCID") == name.npos && name.find("Rutoken") == name.npos) continue;
        if (library()->connect_card(reader, &card_) < 0) continue;
        if (wanted()) return true;
        library()->disconnect_card(card_);
        card_ = nullptr;
    }
    return false;
}

std::vector<std::string> RuToken::readerList() {
    std::vector<std::string> serials;
    RuToken cards;
    const std::scoped_lock guard(mutex);
    cards.findCard([&] {
        const std::string serial = cards.getSerial();
        if (!serial.empty()) serials.push_back(serial);
        return false;
    });
    return serials;
}

std::string RuToken::getSerial() const {
    SerialNumber number = {};
    if (library()->card_ctl(card_, getSerialNumber, &number) < 0) return {};
    std::string text;
    for (std::size_t i = 0; i < number.length; ++i) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%s%02X", i ? ":" : "", number.value[i]);
        text += digits;
    }
    return text;
}

bool RuToken::login(const std::string& serial, std::string_view pin) {
    const std::scoped_lock guard(mutex);
    pin_ = kvr::Secret(pin);
    if (!logins.admits(serial, pin_) ||
        !findCard([&] { return getSerial() == serial && renewLogin(); }))
        return false;
    logins.add(serial, pin_);
    serial_ = serial;
    return true;
}

bool RuToken::renewLogin() {
    // A wrong PIN is not tried twice: the card counts.
    if (!pin_.empty() && !succeeded("login", getSerial(),
                                    library()->verify(card_, platform::opensc::pin, userPin,
                                                      pin_.data(), pin_.size(), nullptr)))
        pin_ = {};
    return !pin_.empty();
}

void RuToken::logout() {
    if (card_) {
        const std::scoped_lock guard(mutex);
        if (logins.remove(serial_)) library()->logout(card_);
        library()->disconnect_card(card_);
        card_ = nullptr;
    }
    if (context_) library()->release_context(context_);
    context_ = nullptr;
}

RuToken::Turn::Turn(const RuToken& token) : card_(token.card_) {
    library()->lock(card_);
}

RuToken::Turn::~Turn() {
    library()->unlock(card_);
}

void RuToken::FreeFile::operator()(platform::opensc::File* file) const {
    library()->file_free(file);
}

RuToken::File RuToken::select(const std::string& path) {
    Path place;
    library()->format_path(path.c_str(), &place);
    platform::opensc::File* file = nullptr;
    return File(succeeded("select", path, library()->select_file(card_, &place, &file)) ? file
                                                                                        : nullptr);
}

std::size_t RuToken::size(const std::string& path) {
    const File file = select(path);
    return file ? file->size : 0;
}

std::optional<SecContainer> RuToken::cat(const std::string& path) {
    const File file = select(path);
    if (!file || file->size == 0) return {};
    SecContainer data(file->size);
    const auto read = [&](std::size_t begin) {
        return library()->read_binary(card_, static_cast<unsigned>(begin), data.data() + begin,
                                      data.size() - begin, 0);
    };
    for (std::size_t done = 0; done < data.size();) {
        int count = read(done);
        if (count < 0 && renewLogin()) count = read(done);
        if (!succeeded("read", path, count)) return {};
        if (count == 0) break;
        done += static_cast<std::size_t>(count);
    }
    return data;
}

bool RuToken::cp(const SecContainer& data, const std::string& path) {
    const File file = select(path);
    if (!file || file->size < data.size()) return false;
    SecContainer whole(file->size);
    std::copy_n(data.data(), data.size(), whole.data());
    const int count = library()->update_binary(card_, 0, whole.data(), whole.size(), 0);
    if (!succeeded("write", path, count)) return false;
    if (static_cast<std::size_t>(count) == whole.size()) return true;
    kvr::log::debug("rutoken: expecting %d, wrote only %d bytes to %s") % whole.size() % count %
        path;
    return false;
}

/// Makes a file or directory that asks for the same with every operation.
bool RuToken::make(const std::string& path, unsigned type, std::size_t size, unsigned method,
                   unsigned long reference) {
    if (!select(parent(path))) return false;
    const File file(library()->file_new());
    if (!file) return false;
    file->type = type;
    file->structure = platform::opensc::File::transparent;
    file->size = size;
    file->id = std::stoi(lastStep(path), nullptr, 16);
    for (unsigned operation = 0; operation < operations; ++operation)
        if (library()->file_add_acl_entry(file.get(), operation, method, reference) < 0)
            return false;
    return succeeded("create", path, library()->create_file(card_, file.get()));
}

bool RuToken::mkdir(const std::string& path) {
    return make(path, platform::opensc::File::directory, 0, nobodysSecret, 0);
}

bool RuToken::create(const std::string& path, std::size_t size) {
    return make(path, platform::opensc::File::working, size, platform::opensc::pin, userPin);
}

bool RuToken::rm(const std::string& path) {
    if (!select(parent(path))) return false;
    Path name;
    library()->format_path(lastStep(path).c_str(), &name);
    name.type = 0;
    return succeeded("delete", path, library()->delete_file(card_, &name));
}

std::optional<std::vector<std::string>> RuToken::ls(const std::string& path, bool dirsOnly) {
    if (!select(path)) return {};
    std::array<unsigned char, 4096> identifiers;
    const int length = library()->list_files(card_, identifiers.data(), identifiers.size());
    if (!succeeded("list", path, length)) return {};
    std::vector<std::string> names;
    for (int i = 0; i + 1 < length; i += 2) {
        char name[5];
        std::snprintf(name, sizeof name, "%02X%02X", identifiers[i], identifiers[i + 1]);
        const File file = select(path + name);
        if (!file) return {};
        if (!dirsOnly || file->type == platform::opensc::File::directory) names.emplace_back(name);
    }
    return names;
}
