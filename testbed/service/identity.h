// What a profile with a certificate proves itself with: the certificate and its private key.
#pragma once

#include <memory>
#include <string>

#include "core/keys/keystorage.h"
#include "testbed/service/gateway.h"

namespace service {

class Identity {
public:
    /// Throws a Failure when the profile's certificate or key is not there.
    explicit Identity(const Plan& plan);

    const SecContainer& certificate() const { return certificate_; }  // DER
    /// The key container, without the name that storages keep behind it. Throws a Failure when it
    /// is not there, or when the password opens it and it is not the certificate's.
    SecContainer key();
    /// Engines put a new seed into the container. False: that failed, or the user has given the key
    /// another password since it was read, which would be lost.
    bool replaceKey(const SecContainer& container);

private:
    template <typename Work>
    auto inStorage(const Work& work);
    std::unique_ptr<KeyStorage> openStorage();

    Context context_;
    const KvrPasswd pin_, password_;
    SecContainer certificate_, key_;
    std::string storagePath_;
    StorageType storageType_ = KeyStorage::DEFAULT;
    std::int32_t index_ = 0;
};

}  // namespace service
