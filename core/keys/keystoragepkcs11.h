// Key containers on a PKCS#11 token.
#pragma once

#include "core/keys/keystorage.h"
#include "core/keys/pkcs11token.h"

class KeyStoragePKCS11 final : public KeyStorage {
public:
    /// Logs in until the storage is closed. Throws when that fails.
    KeyStoragePKCS11(const std::string& serial, std::string_view pin, int tokenType);

    int Add(const SecContainer& container) override;
    int Get(SecContainer& container, int index, int length) override;
    int Update(const SecContainer& container, int index, int length) override;
    int Del(int index) override;
    int List(std::list<int>& indexes) override;
    /// Tokens hold none.
    int ImportedList(std::vector<key_param>&) override { return -1; }
    int GetImportedKey(SecContainer&, const std::string&) override { return -1; }

private:
    const std::string family_;
    PKCS11Token token_;
};
