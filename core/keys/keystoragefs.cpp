#include "core/keys/keystoragefs.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <iterator>

#include "core/keys/olderkey.h"
#include "core/keys/storagesmanager.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/users/safefile.h"

namespace fs = std::filesystem;
namespace log = kvr::log;

namespace {

constexpr int capacity = 1000;
constexpr std::uintmax_t largest = 64 * 1024;  // of what can be a container

constexpr int failed = -1;

bool isDirectory(const std::string& path) {
    std::error_code error;
    return fs::is_directory(path, error);
}

std::string folderOf(const std::string& storage, int index) {
    return storage + "/" + indexToString(index);
}

/// Reads `length` bytes, or all for -1. A removable disk may hold anything in place of a container.
int readFile(SecContainer& container, const std::string& path, int length) {
    const int file = safefile::openFile(path, O_RDONLY | O_NONBLOCK, 0, safefile::treeOwner(path));
    if (file < 0) {
        log::debug("cant open file %s (%s:%d)") % path % std::strerror(errno) % errno;
        return kvr::result::keyNotLoaded;
    }
    struct stat status = {};
    const bool possible = fstat(file, &status) == 0 && S_ISREG(status.st_mode) &&
                          static_cast<std::uintmax_t>(status.st_size) <= largest;
    const std::size_t size = length < 0 ? status.st_size : length;
    container.init(possible ? std::min<std::size_t>(size, status.st_size) : 0);
    const ssize_t count = possible ? read(file, container.data(), container.size()) : -1;
    close(file);
    if (count != static_cast<ssize_t>(size)) {
        log::debug("error while reading data from file %s: read %d from %u bytes") % path % count %
            size;
        return kvr::result::keyNotLoaded;
    }
    log::debug("readFile %s %d") % path % count;
    return static_cast<int>(count);
}

/// Replaces a key file whole. Only the owner of the folder may read it.
bool writeFile(const std::string& path, const SecContainer& container) try {
    safefile::replaceFile(path, container.text(), 0600, safefile::treeOwner(path));
    return true;
} catch (const safefile::OpenError&) {
    log::debug("cant create file %s") % path;
    return false;
} catch (const safefile::DataError&) {
    log::debug("cant write data to file %s") % path;
    return false;
}

}  // namespace

std::set<int> KeyStorageFS::indexes() const {
    std::set<int> found;
    std::error_code error;
    for (fs::directory_iterator entry(path_, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        const int index = string2index(name);
        std::error_code unknown;
        if (index < capacity && name == indexToString(index) && entry->is_directory(unknown))
            found.insert(index);
    }
    return found;
}

bool KeyStorageFS::folderExists() const {
    if (isDirectory(path_)) return true;
    log::debug("storage_dir %s not found") % path_;
    return false;
}

int KeyStorageFS::Add(const SecContainer& container) {
    if (type_ == USB_FLASH) {
        // Not the disk's own folder: without it the disk has been pulled out, and the key would
        // land on the machine's.
        for (const std::string& folder : {path_.substr(0, path_.rfind('/')), path_})
            safefile::ensureDir(folder, 0755, safefile::treeOwner(folder));
    }
    if (!folderExists()) return failed;

    const auto owner = safefile::treeOwner(path_ + "/");
    const auto taken = indexes();
    for (int index = 0; index < capacity; ++index) {
        if (taken.contains(index)) continue;
        const std::string folder = folderOf(path_, index);
        // Whoever makes the folder has the index, also among processes.
        if (!safefile::createDir(folder, 0755, owner)) {
            if (errno == EEXIST) continue;
            log::debug("cant create %s") % folder;
            return failed;
        }
        if (!writeFile(folder + "/key", container)) {
            safefile::removeEntry(folder, owner);
            return failed;
        }
        lastKeyFile_ = folder + "/key";
        return index;
    }
    log::debug("no room in keystorage");
    return failed;
}

int KeyStorageFS::ReadKey(SecContainer& container, const std::string& storage, int index,
                          int length) {
    if (!isDirectory(storage)) {
        log::debug("storage_dir %s not found") % storage;
        return kvr::result::keyStorageNotOpened;
    }
    const std::string file = folderOf(storage, index) + "/key";
    log::debug("ReadKey %s") % file;
    const int count = readFile(container, file, length);
    if (count > 0) {
        lastReadFile_ = file;
        lastReadIndex_ = index;
    }
    return count;
}

int KeyStorageFS::Get(SecContainer& container, int index, int length) {
    log::debug("Get user key %s") % path_;
    lastReadFile_.clear();
    lastReadIndex_ = -1;
    if (index < 0) return kvr::result::keyNotLoaded;
    int result = ReadKey(container, path_, index, length);
    if (result > 0 || type_ != USB_FLASH) return result;

    std::vector<StoragesManager::StorageInfo> disks;
    StoragesManager::getUsbStoragesList(disks);
    for (const auto& disk : disks) {
        result = ReadKey(container, disk.mountPoint + "/.kvr/key", index, length);
        if (result > 0) break;
    }
    return result;
}

int KeyStorageFS::Update(const SecContainer& container, int index, int) {
    if (index < 0) return kvr::result::invalidParameters;
    if (lastReadIndex_ != index) {
        log::debug("KeyStorageFS has not been opened, opening...");
        SecContainer old;
        if (Get(old, index, -1) <= 0) return kvr::result::keyStorageNotOpened;
    }
    log::debug("updating key %s (%04x)") % lastReadFile_ % index;
    return writeFile(lastReadFile_, container) ? 0 : kvr::result::keyNotSaved;
}

int KeyStorageFS::Del(int index) {
    if (!folderExists()) return failed;
    const std::string folder = folderOf(path_, index);
    if (index < 0 || !isDirectory(folder)) {
        log::debug("cant find %s") % folder;
        return failed;
    }
    const auto owner = safefile::treeOwner(folder);
    // The key, and copies that killed writers left.
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        if ((name == "key" || name.starts_with(".key.")) &&
            !safefile::removeEntry(entry->path(), owner))
            return failed;
    }
    if (error) return failed;
    safefile::removeEntry(folder, owner);  // it stays if somebody keeps other files there
    return 0;
}

int KeyStorageFS::List(std::list<int>& list) {
    list.clear();
    if (!folderExists()) return failed;
    std::ranges::copy(indexes(), std::back_inserter(list));
    return static_cast<int>(list.size());
}

int KeyStorageFS::ImportedList(std::vector<key_param>& list) {
    list.clear();
    const fs::path base = fs::path(path_).parent_path().parent_path();
    std::vector<std::string> files;
    std::error_code error;
    for (fs::directory_iterator entry(base / "topsecretkeys", error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code unknown;
        if (entry->is_regular_file(unknown) && entry->file_size(unknown) <= largest)
            files.push_back(entry->path());
    }
    std::ranges::sort(files);

    for (const std::string& file : files) {
        SecContainer key;
        if (GetImportedKey(key, file) < 0) return failed;
        const std::string name = KavrelKeyContainerDecryptImpl(key.text(), "", "").getDescription();
        if (!name.empty()) list.push_back({file, name});
    }
    return static_cast<int>(list.size());
}

int KeyStorageFS::GetImportedKey(SecContainer& container, const std::string& path) {
    return readFile(container, path, -1);
}
