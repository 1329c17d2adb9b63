/*
 * Tries PKCS #15 first, then PBKDF2, each with a new container, and returns the first that loads
 * the bytes, or null.
 */
#include "k4proto/keys/current_containerfactory.h"

namespace crypto {

std::shared_ptr<pkeyContainer> current_containerfactory::create(const std::vector<char>& bytes) {
    for (const auto make : {createPcks15Container, createPBKDF2Container})
        if (auto container = make(); container->load(bytes)) return container;
    return nullptr;
}

std::shared_ptr<IContainerFactory> getCurrenContainerFactory() {
    return std::make_shared<current_containerfactory>();
}

}  // namespace crypto
