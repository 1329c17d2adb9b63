// Private keys in files of the older gateways' tools, on their way into a key storage.
#pragma once

#include <string>

#include "k3crypto/auth/seccontainer.h"
#include "k4proto/import/pu_keyconv.h"

namespace UserInterface {

class KeyFile {
public:
    explicit KeyFile(const SecContainer& content);

    bool isValid() const { return valid_; }  // nothing else makes sense otherwise
    bool opensWith(const std::string& password) const;
    std::string name() const;  // may be empty

    /// Seals the key for the gateways of a generation, 3 or 4, under the same password. The seed
    /// has 40 bytes. 0 or an error code.
    int seal(const std::string& password, const std::string& seed, int rasVersion,
             SecContainer& key) const;

private:
    std::vector<unsigned char> content_;
    k4proto::profile::topsecretkey_struct record_{};
    bool valid_;
};

}  // namespace UserInterface
