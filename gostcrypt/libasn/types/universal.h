// Tags, the types that everything else refines, and the notation in which the tables are written:
//
//     Time ::= CHOICE { utcTime UTCTime, generalTime GeneralizedTime }
//
//     inline constexpr twc::Structure twcASNTypeX509Time{
//         "Time", twcASNTypeCHOICE, {{"utcTime", twcASNTypeUTCTime}, {"generalTime", ...}}};
//
// All of it is constant data; types are compared by address.
#pragma once

#include "gostcrypt/include/twcrypt/x509.h"

inline constexpr twcASNTag_t twcASNTagBOOLEAN = {0, 0, 1};
inline constexpr twcASNTag_t twcASNTagINTEGER = {0, 0, 2};
inline constexpr twcASNTag_t twcASNTagBIT_STRING = {0, 0, 3};
inline constexpr twcASNTag_t twcASNTagOCTET_STRING = {0, 0, 4};
inline constexpr twcASNTag_t twcASNTagNULL_TYPE = {0, 0, 5};
inline constexpr twcASNTag_t twcASNTagOBJECT_IDENTIFIER = {0, 0, 6};
inline constexpr twcASNTag_t twcASNTagENUMERATED = {0, 0, 10};
inline constexpr twcASNTag_t twcASNTagUTF8String = {0, 0, 12};
inline constexpr twcASNTag_t twcASNTagSEQUENCE = {0, 0, 16};
inline constexpr twcASNTag_t twcASNTagSET = {0, 0, 17};
inline constexpr twcASNTag_t twcASNTagNumericString = {0, 0, 18};
inline constexpr twcASNTag_t twcASNTagPrintableString = {0, 0, 19};
inline constexpr twcASNTag_t twcASNTagTeletexString = {0, 0, 20};
inline constexpr twcASNTag_t twcASNTagIA5String = {0, 0, 22};
inline constexpr twcASNTag_t twcASNTagUTCTime = {0, 0, 23};
inline constexpr twcASNTag_t twcASNTagGeneralizedTime = {0, 0, 24};
inline constexpr twcASNTag_t twcASNTagUniversalString = {0, 0, 28};
inline constexpr twcASNTag_t twcASNTagBMPString = {0, 0, 30};

// Tags of members. A tagged CHOICE is explicit either way.
inline constexpr twcASNTag_t twcASNTagimplicit0 = {0, 2, 0};
inline constexpr twcASNTag_t twcASNTagimplicit1 = {0, 2, 1};
inline constexpr twcASNTag_t twcASNTagimplicit2 = {0, 2, 2};
inline constexpr twcASNTag_t twcASNTagimplicit3 = {0, 2, 3};
inline constexpr twcASNTag_t twcASNTagimplicit4 = {0, 2, 4};
inline constexpr twcASNTag_t twcASNTagimplicit5 = {0, 2, 5};
inline constexpr twcASNTag_t twcASNTagimplicit6 = {0, 2, 6};
inline constexpr twcASNTag_t twcASNTagimplicit7 = {0, 2, 7};
inline constexpr twcASNTag_t twcASNTagimplicit8 = {0, 2, 8};
inline constexpr twcASNTag_t twcASNTagexplicit0 = {1, 2, 0};
inline constexpr twcASNTag_t twcASNTagexplicit1 = {1, 2, 1};
inline constexpr twcASNTag_t twcASNTagexplicit3 = {1, 2, 3};

// The engine's own, which match every encoding.
inline constexpr twcASNTag_t twcASNTagANY = {0, 4, 0};
inline constexpr twcASNTag_t twcASNTagANY_DEFBY_INT = {0, 4, 1};
inline constexpr twcASNTag_t twcASNTagANY_DEFBY_OID = {0, 4, 2};
inline constexpr twcASNTag_t twcASNTagCHOICE = {0, 4, 3};
inline constexpr twcASNTag_t twcASNTagEXPLICIT = {0, 4, 4};

namespace twc {

constexpr twcASNType_t rootType(const char* name, const twcASNTag_t& tag) {
    return {&tag, nullptr, nullptr, name, 0};
}

}  // namespace twc

// The root types that the public header doesn't offer.
inline constexpr auto twcASNTypeSEQUENCE = twc::rootType("SEQUENCE", twcASNTagSEQUENCE);
inline constexpr auto twcASNTypeSEQUENCE_OF = twc::rootType("SEQUENCE-OF", twcASNTagSEQUENCE);
inline constexpr auto twcASNTypeSET = twc::rootType("SET", twcASNTagSET);
inline constexpr auto twcASNTypeSET_OF = twc::rootType("SET-OF", twcASNTagSET);
inline constexpr auto twcASNTypeCHOICE = twc::rootType("CHOICE", twcASNTagCHOICE);
inline constexpr auto twcASNTypeANY = twc::rootType("ANY", twcASNTagANY);
inline constexpr auto twcASNTypeANY_DEFBY_INT =
    twc::rootType("ANY-DEFBY-INT", twcASNTagANY_DEFBY_INT);
/// Decoded as the nearest OBJECT IDENTIFIER before it says, and left undecoded when that is not
/// known.
inline constexpr auto twcASNTypeANY_DEFBY_OID =
    twc::rootType("ANY-DEFBY-OID", twcASNTagANY_DEFBY_OID);
/// The outer value of an explicitly tagged member; its only child is the member itself.
inline constexpr auto twcASNTypeEXPLICIT = twc::rootType("EXPLICIT", twcASNTagEXPLICIT);

namespace twc {

/// A named type, or a member of a structure: {name, [tag,] type, [what a list or string holds,]
/// [flags]}.
struct Type : twcASNType_t {
    constexpr Type(const char* name, const twcASNType_t& type, uint32_t flags = 0)
        : twcASNType_t{nullptr, &type, nullptr, name, flags} {}
    constexpr Type(const char* name, const twcASNType_t& type, const twcASNType_t& held,
                   uint32_t flags = 0)
        : twcASNType_t{nullptr, &type, &held, name, flags} {}
    constexpr Type(const char* name, const twcASNTag_t& tag, const twcASNType_t& type,
                   uint32_t flags = 0)
        : twcASNType_t{&tag, &type, nullptr, name, flags} {}
    constexpr Type(const char* name, const twcASNTag_t& tag, const twcASNType_t& type,
                   const twcASNType_t& held, uint32_t flags = 0)
        : twcASNType_t{&tag, &type, &held, name, flags} {}
};

/// A SEQUENCE, SET or CHOICE together with its members.
template <size_t Count>
struct Structure : twcASNType_t {
    constexpr Structure(const char* name, const twcASNType_t& root, const Type (&list)[Count])
        : twcASNType_t{nullptr, &root, members, name, 0} {
        for (size_t i = 0; i < Count; ++i) members[i] = list[i];
    }
    twcASNType_t members[Count + 1]{};  // closed by an empty one
};

}  // namespace twc
