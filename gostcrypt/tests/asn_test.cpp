#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/types.h"
#include "gostcrypt/tests/vectors.h"

using namespace vectors;

namespace {

class Decoded {
public:
    Decoded(const twcASNType_t* type, const Bytes& der) {
        const binstr_t input = view(der);
        status = twcASNObjectDecodeBinary(&object, type, &input);
    }
    Decoded(const Decoded&) = delete;
    Decoded& operator=(const Decoded&) = delete;
    ~Decoded() { twcASNObjectFree(&object); }

    /// The names of the types, children in brackets.
    std::string outline(std::int64_t parent = -1) const {
        std::string out;
        for (std::uint64_t i = 0; const twcASNValue_t* value = twcpASNObjectValue(&object, i); ++i)
            if (value->parent == parent) {
                const std::string children = outline(static_cast<std::int64_t>(i));
                out += (out.empty() ? "" : " ") + std::string(value->type->name);
                if (!children.empty()) out += "{" + children + "}";
            }
        return out;
    }

    twcStatus_t status;
    twcASNObject_t object{};
};

TEST(AsnDecode, GivesEveryValueOfACertificateItsType) {
    const Decoded certificate(&twcASNTypeX509Certificate, base64(load("x509")[1]));
    ASSERT_EQ(certificate.status, TWC_STATUS_OK);
    const std::string name =
        "RDNSequence{RelativeDistinguishedName{AttributeTypeAndValue{AttributeType "
        "PrintableString}}}";
    EXPECT_EQ(certificate.outline(),
              "Certificate{TBSCertificate{EXPLICIT{Version} CertificateSerialNumber "
              "AlgorithmIdentifier{OBJECT IDENTIFIER} " +
                  name + " Validity{UTCTime GeneralizedTime} " + name +
                  " SubjectPublicKeyInfo{AlgorithmIdentifier{OBJECT IDENTIFIER "
                  "GostR3410-2012-PublicKeyParameters{OBJECT IDENTIFIER OBJECT IDENTIFIER}} "
                  "BIT STRING{ANY}} "
                  "EXPLICIT{Extensions{Extension{OBJECT IDENTIFIER BOOLEAN "
                  "OCTET STRING{BasicConstraints{BOOLEAN}}}}}} "
                  "AlgorithmIdentifier{OBJECT IDENTIFIER} BIT STRING}");
}

}  // namespace
