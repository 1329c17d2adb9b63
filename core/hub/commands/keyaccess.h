// A private key in its storage and what opens it, as commands bring them.
#pragma once

#include <functional>
#include <memory>

#include "common/wipe.h"
#include "core/certs/certchain.h"
#include "core/hub/hui.h"
#include "core/keys/keystorage.h"

namespace UserInterface {

struct KeyAccess : ProfileKeyParams {
    kvr::WipedText pin, password;

    /// `otherwise` is the type of storage when the bag names none.
    KeyAccess(const ParameterBag& bag, StorageType otherwise);

    std::unique_ptr<KeyStorage> open(Context* user) const;  // null, and a line in the log

    /// 0 when the password opens the key, and it belongs to this stored certificate of the user's.
    int check(Context* user, int certificate) const;
    /// Stores the user's certificate with the place of its key. Answers the certificate's index;
    /// nothing is stored unless the password opens the key and the key is the certificate's.
    int bind(Context* user, kvr::CertChain& certificate) const;
    /// Copies a removable disk's key to the user's own storage, since the disk may not be there
    /// when the key is needed, and means that copy from then on. It goes again when `bind` fails.
    int bindCopy(Context* user, const std::function<int()>& bind);
    /// Like bind() for a key part that has yet to go into the storage, under the container's name.
    int store(Context* user, KeyStorage& storage, const SecContainer& key,
              kvr::CertChain& certificate);
};

/// Whether a user's certificate was found. If not, the log tells so.
bool isThere(kvr::CertChain& certificate);

/// Keys that bring no name are called after the time.
std::string nameOfKey(const std::string& given);

}  // namespace UserInterface
