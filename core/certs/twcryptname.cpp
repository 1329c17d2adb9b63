/*
 * Copies the attributes of a parsed name into a map keyed by number, one callback per attribute,
 * leaving out those without a number.
 */
#include "core/certs/twcryptname.h"

#include <twcrypt.h>

#include <algorithm>
#include <array>

#include "common/require.h"

using Crypto::X509Cert::DirectoryString;

namespace {

/// 0 for an attribute that has none.
unsigned int numberOf(const twcASNOid_t* attribute) {
    constexpr std::array<std::uint8_t, 4> x520{0x06, 0x03, 0x55, 0x04};  // 2.5.4 and one number
    if (attribute == &twcASNOidpkcs9_emailAddress) return 191;
    // The length is tested before the last byte is read. A common name is 06 03 55 04 03, five
    // bytes, which gives 3.
    if (!attribute || attribute->der->length != x520.size() + 1 ||
        !std::equal(x520.begin(), x520.end(), attribute->der->data))
        return 0;
    return attribute->der->data[x520.size()];
}

DirectoryString::Kind kindOf(const twcASNType_t* type) {
    if (type == &twcASNTypeUTF8String) return DirectoryString::Utf8;
    return type == &twcASNTypeBMPString ? DirectoryString::Bmp : DirectoryString::Other;
}

}  // namespace

int twcrypt_convert_name(const twcX509Name_t* name, AttributeMap& fields) {
    return twcX509NameForEach(name, twcrypt_name_to_fields, &fields);
}

int twcrypt_name_to_fields(const twcX509NameValue_t* value, void* fields) {
    KVR_REQUIRE(fields);
    const unsigned int number = value ? numberOf(value->oid) : 0;
    if (number == 0) return 0;
    // The copy lets the map outlive the parsed name. It is dropped again when the number is taken,
    // also by an entry that the caller had put in before.
    const std::shared_ptr<std::uint8_t[]> bytes(new std::uint8_t[value->value.length]);
    std::copy_n(value->value.data, value->value.length, bytes.get());
    static_cast<AttributeMap*>(fields)->try_emplace(
        number, DirectoryString{kindOf(value->type), bytes, value->value.length});
    return 0;
}
