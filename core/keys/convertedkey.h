// Stores a key file of the older gateways' tools (core/keys/olderkey.h) once it has been converted.
#pragma once

#include <string>

#include "common/api.h"
#include "core/keys/keystorage.h"
#include "core/request/requestprocessors.h"
#include "k3crypto/types.h"

/// Give it to K3Proto::Utils::convertKeyConteiner. It keeps references to its texts. The storage is
/// that of the user given to setPContext.
class KVR_API KavrelKeyContainerConverterObserver : public K3Proto::KeyContainer::Observer,
                                                    public SaveKeyProcessor {
public:
    KavrelKeyContainerConverterObserver(StorageType storageType, const std::string& storageName,
                                        const std::string& containerName,
                                        const std::string& storageSecret)
        : storageType(storageType),
          storageName(storageName),
          containerName(containerName),
          storageSecret(storageSecret) {}

    void onKeyContainerConvertSuccess(const std::string& container) override;
    void onKeyContainerConvertError(Error error) override;
    void result(int code) override;

private:
    const StorageType storageType;
    const std::string& storageName;
    const std::string& containerName;
    const std::string& storageSecret;
};
