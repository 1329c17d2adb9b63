// Connection profiles as administrators hand them out.
#pragma once

#include <filesystem>
#include <string>

#include "testbed/keys/keys.h"

namespace testbed {

/// Who uses the profile.
struct User {
    Bytes key;          // as in the files of certificates/create, 32 bytes
    Bytes seed;         // 40 bytes
    Bytes certificate;  // DER
    Bytes roots;        // PKCS #7, like the next
    Bytes chain;        // the issuers, then the user
};
/// The user of a set of 256-bit keys that certificates/create made.
User userOf(const std::filesystem::path& certificates);

/// The documents, in JSON. `keyRecord` comes from profileKey. Both connect to gateway.test.
std::string documentV4(const User& user, View keyRecord, std::string_view keyName);
std::string documentV3(const User& user, View keyRecord);

/// What all encrypted profiles of version 4 share.
struct ProfileKind {
    std::string_view salt;  // of the key derivation
    View mac;               // key of the MAC
};
Bytes profileV4(const ProfileKind& kind, std::string_view password, std::string_view document);
Bytes profileV3(std::string_view password, std::string_view document);

}  // namespace testbed
