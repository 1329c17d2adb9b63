/*
 * Reads members out of parsed JSON and seals imported keys into new containers. Texts pass from
 * find through unescaped to decoded, while seal draws everything random from one seeded generator.
 */
#include "k4proto/import/profile_parts.h"

#include <algorithm>

#include "common/base64.h"
#include "k4proto/keys/twcrypt_random.h"
#include "k4proto/log.h"

namespace k4proto::profile {

const nlohmann::json* find(const nlohmann::json& object, const char* name) {
    // For a value that is not an object nlohmann's find gives end(), so the result is null and
    // nothing is thrown. An empty string does not count as empty.
    const auto member = object.find(name);
    return member == object.end() || member->empty() ? nullptr : &*member;
}

std::string unescaped(const nlohmann::json& text) {
    auto result = text.get<std::string>();
    // Base64 has no backslash, so nothing of the content is lost.
    std::erase(result, '\\');
    return result;
}

std::string decoded(const nlohmann::json& text) {
    return kvr::decode64(unescaped(text));
}

std::string reason(const std::exception& error) {
    const std::string text = error.what();
    // Without the marker find gives npos, and the text is cut at 200 characters.
    return text.substr(0, std::min<std::size_t>(text.find("; last read"), 200));
}

std::vector<char> seal(const Container& container, const K4MaskedSecContainer<32>& key,
                       const K4MaskedSecContainer<40>& seed, const K4SecContainer& password,
                       unsigned long long time) {
    const auto fail = [](const char* text) {
        // An empty text, as in pkcs15, means that nothing is logged.
        if (*text) log::error("{}", text);
        return std::vector<char>();
    };
    const auto random = crypto::getGostRandom(false);
    K4MaskedSecContainer<40> next;
    // Must come before the salt, which is drawn from the generator seeded here.
    if (!random->setCustomSeed(seed, next)) return fail(container.noSeed);
    K4SecContainer salt, unused;
    if (!random->generate(salt, container.saltLength, unused)) return fail(container.noSalt);
    const auto sealed = container.create();
    if (!sealed->generate(key, next, password, salt, time)) return fail(container.notGenerated);
    return sealed->getBinary();
}

}  // namespace k4proto::profile
