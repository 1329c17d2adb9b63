// Key containers as files in a folder: container 10 is FOLDER/000a/key.
//
// The folder belongs to a user, a removable disk or the machine. Beside the ".kvr" that holds it
// may be another, "topsecretkeys", with key files of older programs.
#pragma once

#include <set>

#include "core/keys/keystorage.h"

class KeyStorageFS final : public KeyStorage {
public:
    /// The type tells where else to look for keys: USB_FLASH means on the other removable disks.
    KeyStorageFS(std::string folder, StorageType type)
        : KeyStorage(std::move(folder)), type_(type) {}

    int Add(const SecContainer& container) override;
    int Get(SecContainer& container, int index, int length) override;
    /// Writes the file that the last Get read, on whichever disk that is.
    int Update(const SecContainer& container, int index, int length) override;
    int Del(int index) override;
    /// Indexes whose folder exists, with a key in it or not.
    int List(std::list<int>& list) override;
    int ImportedList(std::vector<key_param>& list) override;
    int GetImportedKey(SecContainer& container, const std::string& path) override;

private:
    std::set<int> indexes() const;
    bool folderExists() const;
    int ReadKey(SecContainer& container, const std::string& storage, int index, int length);

    const StorageType type_;
    std::string lastReadFile_;
    int lastReadIndex_ = -1;
};
