// The attributes of a name that libtwcrypt has parsed, by number.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>

#include "common/api.h"

struct twcX509Name_t;
struct twcX509NameValue_t;

namespace Crypto::X509Cert {

struct DirectoryString {
    enum Kind : int { Other = 1, Bmp = 2, Utf8 = 3 } kind;
    std::shared_ptr<const std::uint8_t[]> bytes;  // as they are stored
    std::size_t length;
    std::size_t start = 0;
};

}  // namespace Crypto::X509Cert

using AttributeMap = std::map<unsigned int, Crypto::X509Cert::DirectoryString>;

/// Adds the attributes of X.520 under the last number of their identifiers, 3 for the common name,
/// and the e-mail address under 191. The first of a kind counts. Always 0.
KVR_API int twcrypt_convert_name(const twcX509Name_t* name, AttributeMap& fields);
/// The same for one attribute; `fields` is an AttributeMap. A callback for twcX509NameForEach.
KVR_API int twcrypt_name_to_fields(const twcX509NameValue_t* value, void* fields);
