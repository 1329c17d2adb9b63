#include "core/socket/container.h"

#include <twcrypt/base.h>

#include "common/keyfile.h"

Container::~Container() {
    Destroy();
}

void Container::Init(unsigned int size) {
    Destroy();
    buffer.assign(size, 0);
}

void Container::Init(const unsigned char* bytes, unsigned int size) {
    Destroy();
    buffer.assign(bytes, bytes ? bytes + size : bytes);
}

void Container::Destroy() {
    twc_memreset_s(buffer.data(), buffer.size());
}

void Container::mask() {
    static const auto key = kvr::keyfile::bytes<64>("channel_key");
    for (std::size_t i = 0; i < buffer.size(); ++i) buffer[i] ^= key[i % key.size()];
}
