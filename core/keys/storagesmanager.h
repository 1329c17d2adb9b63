// Which key storages the user can choose right now.
//
// Every call looks at the hardware anew and waits for it, so keep it off the thread of a user
// interface. What fails to answer, or doesn't within 10 seconds, is logged and left out.
#pragma once

#include <string>
#include <vector>

#include "common/api.h"
#include "core/keys/keystorage.h"

class KVR_API StoragesManager {
public:
    struct StorageInfo {
        std::string mountPoint;     // what KeyStorage::Open takes: a mount point or a serial number
        std::string printableName;  // for the user
        StorageType type = KeyStorage::DEFAULT;
    };

    /// Replaces the list and returns its size: the user's own storage, removable disks, Rutoken
    /// cards and PKCS#11 tokens. Only disks and cards when `removableOnly`.
    static unsigned getStoragesList(std::vector<StorageInfo>& list, bool removableOnly);

    // One source each. They append, and return how many.

    static unsigned getUsbStoragesList(std::vector<StorageInfo>& list);
    static unsigned getRutokenStoragesList(std::vector<StorageInfo>& list);
    static unsigned getTokenStoragesList(std::vector<StorageInfo>& list);

    /// Whether a card or token is there now.
    static bool isPluggedIn(StorageType type, const std::string& serial);

    /// A Rutoken that answers both as a card and as a PKCS#11 token stays once, as a card.
    static void makeUniqueStoragesList(std::vector<StorageInfo>& list);

    static StorageInfo fillStorageInfo(StorageType type, const std::string& mountPoint,
                                       const std::string& printableName) {
        return {mountPoint, printableName, type};
    }
};
