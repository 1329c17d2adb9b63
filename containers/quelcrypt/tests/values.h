// Published bytes as the library's values, and back.
#pragma once

#include "testbed/vectors.h"

template <typename Value>
Value value(const vectors::Bytes& bytes) {
    Value out{};
    std::copy(bytes.begin(), bytes.end(), out.bytes);
    return out;
}

std::string text(const auto& value) {
    return vectors::hex(value.bytes);
}
