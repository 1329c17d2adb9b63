#pragma once

#include "testbed/certificates/openssl.h"
#include "testbed/vectors.h"

/// The private key in one of the testbed's files, least significant byte first.
inline vectors::Bytes privateKey(const std::filesystem::path& file, std::size_t length = 32) {
    const std::string text = testbed::run("openssl pkey -noout -text -in " + file.string()),
                      label = "Private key: ";
    const std::size_t begin = text.find(label) + label.size(), end = text.find('\n', begin);
    const std::string digits = text.substr(begin, end - begin);
    return vectors::bytes("0x" + std::string(2 * length - digits.size(), '0') + digits);
}
