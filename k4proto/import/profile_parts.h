// What the readers of profiles and key files share.
#pragma once

#include <nlohmann/json.hpp>

#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/keys/scontainer.h"

namespace k4proto::profile {

/// A member of a document; null when it is missing, null, or an empty array or object.
KVR_API const nlohmann::json* find(const nlohmann::json& object, const char* name);
/// A text without its backslashes: some producers escape slashes twice. Throws for other types.
std::string unescaped(const nlohmann::json& text);
/// The bytes of such a text in Base64.
KVR_API std::string decoded(const nlohmann::json& text);
/// What the exception says, for the log. Without the piece of the document that syntax errors
/// quote: it may hold a seed.
std::string reason(const std::exception& error);

/// Where imported keys go, and what is logged when one does not get there.
struct Container {
    std::shared_ptr<crypto::pkeyContainer> (*create)();
    std::size_t saltLength;
    const char *noSeed, *noSalt, *notGenerated;
};
inline constexpr Container pkcs15{&crypto::createPcks15Container, 24,
                                  "decryptRasProfileV4 random can`t set seed",
                                  "decryptRasProfileV4 random can`t generate salt", ""};

/// Starts the generator of the process from the seed and seals the key together with the next one.
/// `time` is when the password was set, 0 if that is happening now. Empty on failure.
KVR_API std::vector<char> seal(const Container& container, const K4MaskedSecContainer<32>& key,
                               const K4MaskedSecContainer<40>& seed, const K4SecContainer& password,
                               unsigned long long time);

}  // namespace k4proto::profile
