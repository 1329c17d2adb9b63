// Key containers in the file system of a Rutoken card.
//
// Container 1000 is the file 3010/1000/B000; A000 beside it says "n/a". Older programs left others
// as files of 3010 itself, which Get reads with 0x10000 added to their number, and key files of
// their own in 5419.
//
// No file can be replaced in one step, and cards get pulled out. So an update first copies the old
// container to BAC0 beside it, with the word "copy" at the end. Whoever finds a copy puts it back.
#pragma once

#include "core/keys/keystorage.h"
#include "core/keys/rutoken.h"

class KeyStorageRuToken final : public KeyStorage {
public:
    /// Logs in until the storage is closed. Throws when that fails.
    KeyStorageRuToken(const std::string& serial, std::string_view pin);

    int Add(const SecContainer& container) override;
    int Get(SecContainer& container, int index, int length) override;
    int Update(const SecContainer& container, int index, int length) override;
    /// Cards keep their containers.
    int Del(int) override { return -1; }
    int List(std::list<int>& indexes) override;
    int ImportedList(std::vector<key_param>& list) override;
    int GetImportedKey(SecContainer& container, const std::string& path) override;

private:
    bool write(const std::string& path, const SecContainer& data, std::size_t size);
    bool restore(int index);

    RuToken token_;
};
