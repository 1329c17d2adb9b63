// Finds the kind of stored key containers.
#pragma once

#include "k4proto/keys/pkey_container.h"

namespace crypto {

/// Knows both kinds by size, and PKCS #15 by its structure too. Passwords come later.
class KVR_API current_containerfactory : public IContainerFactory {
public:
    std::shared_ptr<pkeyContainer> create(const std::vector<char>& bytes) override;
};

}  // namespace crypto
