// What libtwcrypt parses, as objects of C++.
#pragma once

#include <twcrypt.h>

#include <cstdint>
#include <ctime>
#include <memory>
#include <string_view>

#include "k3crypto/auth/seccontainer.h"

namespace K3CRYPTO {

/// Null when the bytes do not parse.
template <class Record>
std::shared_ptr<const Record> parseRecord(const SecContainer& der,
                                          twcStatus_t (*parse)(Record*, const binstr_t*),
                                          void (*release)(Record*)) {
    const std::shared_ptr<Record> record(new Record{}, [release](Record* record) {
        release(record);
        delete record;
    });
    binstr_t input;
    __binstr_init(&input, der.data(), der.size());
    return parse(record.get(), &input) == TWC_STATUS_OK ? record : nullptr;
}

/// Of a date in UTC as libtwcrypt leaves it: hours and minutes may run over.
inline std::int64_t secondsSince1970(std::tm date) {
    return timegm(&date);
}

/// The first value of an attribute in the certificate's own bytes, or null. Of several values that
/// share one part of the name, only the first can be found.
inline const twcX509NameValue_t* findAttribute(const twcX509Name_t& name,
                                               const twcASNOid_t& attribute) {
    struct Search {
        const twcASNOid_t* attribute;
        const twcX509NameValue_t* found;
    } search{&attribute, nullptr};
    const auto look = [](const twcX509NameValue_t* value, void* user) {
        auto& search = *static_cast<Search*>(user);
        if (value->oid == search.attribute) search.found = value;
        return search.found ? 1 : 0;
    };
    twcX509NameForEach(&name, look, &search);
    return search.found;
}

inline std::string_view text(const binstr_t& bytes) {
    return {reinterpret_cast<const char*>(bytes.data), bytes.length};
}

}  // namespace K3CRYPTO
