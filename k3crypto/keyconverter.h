// Turns the key files of the older gateways' tools into StoredPrivateKey records.
#pragma once

#include <string>

#include "common/api.h"
#include "k3crypto/auth/seccontainer.h"
#include "k3crypto/types.h"

/// One key file: a kind tag of 64 bytes, then the body under a key that all such files share, and
/// in it the private key under a password. What follows its 312 bytes does not count.
class KVR_API KavrelKeyConteynerConvertImpl {
public:
    using Error = K3Proto::KeyContainer::Observer::Error;

    /// The password opens the file and protects the new record, which takes the seed: 40 bytes.
    KavrelKeyConteynerConvertImpl(std::string_view container, std::string_view password,
                                  std::string_view seed);

    /// Whether this is such a file.
    bool Validate() const;
    /// After Validate(). Leaves the 312 bytes in plain, with zeros for the tag.
    void DecryptPU();
    /// Once for each object.
    bool convert();

    /// The record, after a success.
    const std::string& result() const { return result_; }
    /// Why the conversion failed.
    Error error() const { return error_; }

protected:
    SecContainer container_;
    Error error_ = Error::WrongContainer;

private:
    bool load();

    SecContainer password_, seed_;
    std::string result_;
};
