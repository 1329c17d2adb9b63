/*
 * Stores each container in a folder of its own on the card, named by the container's number in
 * hexadecimal. The public methods take a RuToken::Turn before they touch the card. Get and Update
 * first call restore, so that an update that was cut short is undone before the key file is read
 * or changed. Update then writes a copy, writes the key file and removes the copy, in that order.
 */
#include "core/keys/keystoragerutoken.h"

#include <algorithm>
#include <stdexcept>

#include "core/keys/olderkey.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/key.h"

namespace log = kvr::log;
namespace messages = kvr::messages;

namespace {

constexpr int failed = -1;

// Paths are names of four characters put one after another: the key file of container 0x1000 is
// 3f0030101000B000.
const std::string root = "3f00", area = root + "3010", olderArea = root + "5419";
constexpr int firstIndex = 0x1000, endOfIndexes = 0xFFFF;
constexpr int directFiles = 0x10000, endOfDirectFiles = 0x20000;

std::string keyFile(int index) {
    return area + KeyStorage::index2string(index) + "B000";
}

std::string copyOfKeyFile(int index) {
    return area + KeyStorage::index2string(index) + "BAC0";
}
constexpr std::string_view endOfCopy = "copy";

// Sizes from 100 to 320 share one file size, so an update from 120 to 250 bytes can overwrite the
// file where it is. 99 and 321 stay as they are.
std::size_t fileSize(std::size_t data) {
    return data >= 100 && data <= 320 ? 320 : data;
}

/// Without the zeros that fill the file. Some may be the container's own: a key part without a name
/// has one of two sizes.
std::size_t containerSize(const SecContainer& file) {
    std::size_t size = file.size();
    while (size > 1 && file.data()[size - 1] == 0) --size;
    // Up to eight missing bytes are taken for zeros of the key. If a whole size were 80, then 72
    // to 79 remaining bytes would give 80, and 71 would stay 71.
    for (const std::size_t whole : {KeyStorage::olderKeySize, KeyStorage::newerKeySize})
        if (size < whole && size + 8 >= whole && file.size() >= whole) return whole;
    return size;
}

}  // namespace

KeyStorageRuToken::KeyStorageRuToken(const std::string& serial, std::string_view pin)
    : KeyStorage(serial) {
    if (!token_.login(serial, pin)) throw std::runtime_error("connect failed");
    const RuToken::Turn turn(token_);
    if (!token_.ls(area, true) && !token_.mkdir(area)) throw std::runtime_error("connect failed");
}

int KeyStorageRuToken::Add(const SecContainer& container) {
    const RuToken::Turn turn(token_);
    const auto names = token_.ls(area, false);
    if (!names || !token_.renewLogin()) return failed;
    int index = firstIndex;
    while (std::ranges::count(*names, index2string(index))) ++index;
    if (index >= endOfIndexes) return failed;

    const std::string folder = area + index2string(index), key = folder + "B000",
                      note = folder + "A000";
    if (!token_.mkdir(folder)) return failed;
    // Both files get their size when they are created, before anything is copied into them.
    if (token_.create(note, 3) && token_.create(key, fileSize(container.size())) &&
        token_.cp(container, key) && token_.cp(SecContainer(std::string_view("n/a")), note)) {
        log::notice("%s").facility(logFacility) % messages::key_container_saved_to_rutoken();
        return index;
    }
    for (const std::string& made : {note, key, folder}) token_.rm(made);
    return failed;
}

int KeyStorageRuToken::Get(SecContainer& container, int index, int length) {
    if (index < 0 || index >= endOfDirectFiles) return failed;
    const RuToken::Turn turn(token_);
    // A file of the area itself has no copy beside it, so only containers with a folder are
    // restored.
    if (index < directFiles && !restore(index)) return failed;
    const auto file =
        token_.cat(index < directFiles ? keyFile(index) : area + index2string(index - directFiles));
    if (!file) return failed;
    std::size_t size = containerSize(*file);
    // Here 0 is a real limit and gives an empty container; a negative length asks for all.
    if (length >= 0) size = std::min<std::size_t>(size, length);
    container.assign(file->data(), size);
    return static_cast<int>(size);
}

/// Into the file as it is when the size fits, otherwise into a new one.
bool KeyStorageRuToken::write(const std::string& path, const SecContainer& data, std::size_t size) {
    if (token_.size(path) != size) {
        // From here until cp has finished, the old content is gone, which is why Update makes its
        // copy first.
        token_.rm(path);
        if (!token_.create(path, size)) return false;
    }
    return token_.cp(data, path);
}

/// Puts back the container of an update that was cut short. False: that cannot be done now.
bool KeyStorageRuToken::restore(int index) {
    const std::string path = copyOfKeyFile(index);
    const auto copy = token_.cat(path);
    // While a copy has no end, the container itself is not touched.
    if (!copy || !copy->text().ends_with(endOfCopy)) return true;
    const std::size_t size = copy->size() - endOfCopy.size();
    if (!write(keyFile(index), SecContainer(copy->data(), size), size)) return false;
    // Only now: if the write above is cut short too, the copy is still there for the next try.
    token_.rm(path);
    return true;
}

int KeyStorageRuToken::Update(const SecContainer& container, int index, int) {
    if (index < firstIndex || index > endOfIndexes) return kvr::result::keyNotLoaded;
    const RuToken::Turn turn(token_);
    const std::string path = keyFile(index), copyPath = copyOfKeyFile(index);
    // A key file left half written must not become the new copy, so the old container is put back
    // first.
    if (!token_.renewLogin() || !restore(index)) return kvr::result::keyNotLoaded;
    const auto old = token_.cat(path);
    if (!old) return kvr::result::keyNotLoaded;
    SecContainer copy = *old;
    copy.append(SecContainer(endOfCopy));
    // Removing the copy completes the update. While it is there, the next Get would bring the old
    // container back, so a failed removal counts as a failed update.
    if (write(copyPath, copy, copy.size()) && write(path, container, fileSize(container.size())) &&
        token_.rm(copyPath)) {
        log::notice("%s").facility(logFacility) % messages::key_container_updated_on_rutoken();
        return 0;
    }
    restore(index);
    return kvr::result::keyNotSaved;
}

int KeyStorageRuToken::List(std::list<int>& indexes) {
    indexes.clear();
    const RuToken::Turn turn(token_);
    for (const std::string& name : token_.ls(area, true).value_or(std::vector<std::string>()))
        indexes.push_back(string2index(name));
    return static_cast<int>(indexes.size());
}

int KeyStorageRuToken::ImportedList(std::vector<key_param>& list) {
    list.clear();
    const RuToken::Turn turn(token_);
    for (const std::string& name :
         token_.ls(olderArea, false).value_or(std::vector<std::string>())) {
        SecContainer key;
        const std::string path = olderArea + name;
        // This takes a second Turn within the one above, so Turn has to allow that. One unreadable
        // file ends the whole listing, while one without a name is only left out.
        if (GetImportedKey(key, path) < 0) return failed;
        const std::string description =
            KavrelKeyContainerDecryptImpl(key.text(), "", "").getDescription();
        if (!description.empty()) list.push_back({path, description});
    }
    return static_cast<int>(list.size());
}

int KeyStorageRuToken::GetImportedKey(SecContainer& container, const std::string& path) {
    constexpr std::size_t header = 8;
    const RuToken::Turn turn(token_);
    const auto file = token_.cat(path);
    if (!file) return failed;
    if (file->size() < header) {
        log::debug("GetImportedKey read only %lu") % file->size();
        return failed;
    }
    container.assign(file->data() + header, file->size() - header);
    return static_cast<int>(container.size());
}
