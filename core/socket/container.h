// The bytes of one local datagram. Old content is wiped whenever it is replaced or released.
#pragma once

#include <vector>

#include "common/api.h"

class KVR_API Container {
public:
    Container() = default;
    Container(const Container&) = default;
    Container& operator=(const Container&) = delete;
    virtual ~Container();

    void Init(unsigned int size);                              // zeros
    void Init(const unsigned char* bytes, unsigned int size);  // null: empty
    void Destroy();                                            // wipes, keeps the size

    operator void*() { return buffer.empty() ? nullptr : buffer.data(); }
    operator char*() { return static_cast<char*>(static_cast<void*>(*this)); }
    operator unsigned char*() { return static_cast<unsigned char*>(static_cast<void*>(*this)); }

    /// Scrambles the content with the channel key, or restores it. The key starts anew with every
    /// container.
    void mask();

    std::vector<unsigned char> buffer;
};
