// What is kept beside a stored certificate or revocation list: where the certificate's private key
// is, or where the list came from.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "common/api.h"
#include "k3crypto/auth/seccontainer.h"

/// Records in the order in which they were added; several may be of one type.
class KVR_API CertMetadata {
public:
    using Type = std::uint32_t;

    // Beside a user's certificate
    static constexpr Type KeyIndex = 0;        // of the key container in its storage, 4 bytes
    static constexpr Type KeyStoragePath = 1;  // text, may be empty
    static constexpr Type KeyStorageType = 2;  // 4 bytes
    static constexpr Type KeyName = 3;         // text
    // Beside a revocation list that was downloaded
    static constexpr Type Url = 1;     // one for each distribution point that had it
    static constexpr Type Origin = 3;  // the text "cdp"

    struct Record {
        Type type;
        SecContainer value;
        bool operator==(const Record&) const = default;
    };

    CertMetadata() = default;
    /// Reads what the operator below writes. A damaged end gives fewer or shorter records.
    explicit CertMetadata(const SecContainer& bytes);
    operator SecContainer() const;

    /// The value of the first record of the type, or nothing.
    SecContainer getRecordData(Type type) const;
    /// The number that a value holds; `otherwise` when it has another size.
    static std::int32_t toNumber(const SecContainer& value, std::int32_t otherwise);
    void add(Type type, std::string_view value);
    void add(Type type, std::int32_t value);
    /// Unless there is one of the same type and value.
    void addRecordUniquely(const Record& record);

    std::vector<Record> records;
};
