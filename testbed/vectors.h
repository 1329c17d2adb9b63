// Published test vectors: JSON files under vectors/, whose README.md explains the fields.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <string>
#include <vector>

#include "common/base64.h"
#include "common/hex.h"
#include "gostcrypt/include/twcrypt.h"

namespace vectors {

using Bytes = std::vector<std::uint8_t>;
using Vector = nlohmann::json;

inline Vector load(const std::string& name) {
    std::ifstream in(TESTBED "/../gostcrypt/tests/vectors/" + name + ".json");
    if (!in) throw std::runtime_error("no vectors " + name);
    return Vector::parse(in);
}

/// Plain hexadecimal as it stands; numbers written "0x..." least significant byte first.
inline Bytes bytes(std::string_view hex) {
    const bool number = hex.starts_with("0x");
    if (number) hex.remove_prefix(2);
    Bytes out(hex.size() / 2);
    if (!kvr::decodeHex(hex, out)) throw std::runtime_error("not hexadecimal: " + std::string(hex));
    if (number) out = Bytes(out.rbegin(), out.rend());
    return out;
}

/// A field in Base64, as encodings are written.
inline Bytes base64(const Vector& vector, const std::string& name = "der") {
    const std::string bytes = kvr::decode64(vector.at(name).get<std::string>());
    return {bytes.begin(), bytes.end()};
}

/// A field in bytes, empty when it is absent. The field "length" repeats `plaintext` and `message`.
inline Bytes field(const Vector& vector, const std::string& name) {
    if (!vector.contains(name)) return {};
    Bytes out = bytes(vector.at(name).get<std::string>());
    if (vector.contains("length") && (name == "plaintext" || name == "message")) {
        const Bytes pattern = out;
        out.resize(vector.at("length"));
        for (std::size_t i = 0; i < out.size(); ++i) out[i] = pattern[i % pattern.size()];
    }
    return out;
}

inline std::string hex(std::span<const std::uint8_t> data) {
    std::string out;
    for (const auto byte : data) {
        out += "0123456789abcdef"[byte >> 4];
        out += "0123456789abcdef"[byte & 15];
    }
    return out;
}

/// The library's view of bytes that live elsewhere.
inline binstr_t view(const auto& data) {
    return {data.size(),
            const_cast<std::uint8_t*>(reinterpret_cast<const std::uint8_t*>(data.data()))};
}

/// A key object that is freed with its scope.
class Key {
public:
    explicit Key(const Bytes& bytes, std::uint32_t mode = TWC_MASK_NONE, const Bytes& mask = {}) {
        if (genkey_alloc(&key_, bytes.size(), mode)) throw std::bad_alloc();
        const binstr_t source = view(bytes), mask_bytes = view(mask);
        genkey_load(&key_, &source, mask.empty() ? nullptr : &mask_bytes);
        genkey_mask(&key_);
    }
    Key(const Key&) = delete;
    Key& operator=(const Key&) = delete;
    ~Key() { genkey_free(&key_); }
    operator genkey_t*() { return &key_; }
    genkey_t* operator->() { return &key_; }

private:
    genkey_t key_{};
};

}  // namespace vectors
