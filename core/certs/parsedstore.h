// The entries of one of the machine's stores as objects. Each is made once in the process for every
// version of its file: verification asks for all of them, again and again.
#pragma once

#include <sys/stat.h>

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "core/certs/certstorage.h"

/// T is made of an entry's bytes, and may be read on several threads.
template <typename T>
class ParsedStore {
public:
    struct Entry {
        int index;
        std::shared_ptr<const T> object;  // null: it cannot be read
    };

    explicit ParsedStore(CertStorage::CertType type) : type_(type) {}

    /// What the store holds now, by index. Nothing when there is no store.
    std::optional<std::vector<Entry>> read() {
        const std::unique_ptr<CertStorage> store(CertStorage::Open(std::string(), type_));
        std::list<int> indexes;
        if (!store || store->List(indexes) < 0) return {};

        const std::lock_guard lock(mutex_);
        std::map<int, Known> known;
        std::vector<Entry> entries;
        for (const int index : indexes) {
            Known& entry = known[index];
            entry.version = findVersion(*store, index);
            if (const auto old = known_.find(index);
                old != known_.end() && old->second.version == entry.version)
                entry = old->second;
            else if (SecContainer bytes; store->getContainer(bytes, index) == 0)
                entry.object = std::make_shared<const T>(bytes);
            entries.push_back({index, entry.object});
        }
        known_ = std::move(known);
        return entries;
    }

private:
    /// Files are replaced whole, never changed: device, inode, size, and time in both units.
    using Version = std::optional<std::tuple<dev_t, ino_t, off_t, time_t, long>>;
    struct Known {
        Version version;
        std::shared_ptr<const T> object;
    };

    static Version findVersion(CertStorage& store, int index) {
        std::string path;
        struct stat file;
        if (store.getCertFilePath(index, path) != 0 || stat(path.c_str(), &file) != 0) return {};
        return {
            {file.st_dev, file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec}};
    }

    const CertStorage::CertType type_;
    std::mutex mutex_;
    std::map<int, Known> known_;
};
