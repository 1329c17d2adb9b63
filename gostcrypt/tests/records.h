// Parsed records that are freed with their scope.
#pragma once

#include "testbed/vectors.h"

namespace records {

/// `status` tells how parsing went. A record that failed is freed once more, which must do no harm.
template <typename Record, auto Parse, auto Free>
struct Parsed : Record {
    explicit Parsed(const vectors::Bytes& der) {
        const binstr_t input = vectors::view(der);
        status = Parse(this, &input);
    }
    Parsed(const Parsed&) = delete;
    Parsed& operator=(const Parsed&) = delete;
    ~Parsed() { Free(this); }
    twcStatus_t status;
};

using Certificate = Parsed<twcX509Cert_st, twcX509CertParseBinary, twcX509CertFree>;
using RevocationList = Parsed<twcX509CRL_t, twcX509CRLParseBinary, twcX509CRLFree>;
using Bundle = Parsed<twcPKCS7_t, twcPKCS7ParseBinary, twcPKCS7Free>;
using Request = Parsed<twcPKCS10_t, twcPKCS10ParseBinary, twcPKCS10Free>;

inline vectors::Bytes bytes(const binstr_t& string) {
    return {string.data, string.data + string.length};
}

/// All values of a name, those of one part joined by "+": "CN=text, O=a+OU=b".
inline std::string text(const twcX509Name_t& name) {
    std::string out;
    const auto add = [](const twcX509NameValue_t* value, void* user) {
        auto& text = *static_cast<std::string*>(user);
        for (const char* separator = text.empty() ? "" : ", "; value;
             value = value->next, separator = "+")
            text +=
                separator + std::string(value->oid ? value->oid->name : "?") + "=" +
                std::string(reinterpret_cast<const char*>(value->value.data), value->value.length);
        return 0;
    };
    twcX509NameForEach(&name, add, &out);
    return out;
}

}  // namespace records
