// What sets the kinds of key storages apart, in one table.
//
// Another kind of token is one more line here, beside its number in KeyStorage.
#pragma once

#include <algorithm>
#include <array>

#include "core/keys/keystorage.h"

struct StorageKind {
    /// Tokens of one vendor, which only his PKCS#11 module can read.
    struct Family {
        const char* name;    // in the log
        const char* module;  // the file of his library
    };

    StorageType type;
    const char* name = "";  // as users know it; empty where they are told nothing of it
    bool needsPin = false;
    Family family = {};

    constexpr bool isToken() const { return family.module; }
};

inline constexpr std::array storageKinds{
    StorageKind{KeyStorage::FS, "System"},
    StorageKind{KeyStorage::IBUTTON, "iButton"},
    StorageKind{KeyStorage::RUTOKEN, "Rutoken", true},
    StorageKind{KeyStorage::JACARTA, "Jacarta", true, {"JaCarta", "libjcPKCS11-2.so"}},
    StorageKind{KeyStorage::ESMART, "Esmart", true, {"ESMART", "libisbc_pkcs11_main.so"}},
    StorageKind{KeyStorage::RUTOKEN_P11, "Rutoken", true, {"Rutoken", "librtpkcs11ecp.so"}},
};

/// A kind that the table does not have is an unnamed one without a PIN.
constexpr StorageKind storageKind(StorageType type) {
    const auto kind = std::ranges::find(storageKinds, type, &StorageKind::type);
    return kind == storageKinds.end() ? StorageKind{type} : *kind;
}

/// Modules are asked for by the number of their family, counted from JaCarta's 0.
constexpr int tokenFamily(StorageType type) {
    return type - KeyStorage::JACARTA;
}
constexpr StorageKind::Family familyOf(int number) {
    return number < 0 ? StorageKind::Family{} : storageKind(KeyStorage::JACARTA + number).family;
}
