#include "gostcrypt/libasn/types/universal.h"

constexpr twcASNType_t twcASNTypeBOOLEAN = twc::rootType("BOOLEAN", twcASNTagBOOLEAN);
constexpr twcASNType_t twcASNTypeINTEGER = twc::rootType("INTEGER", twcASNTagINTEGER);
constexpr twcASNType_t twcASNTypeBIT_STRING = twc::rootType("BIT STRING", twcASNTagBIT_STRING);
constexpr twcASNType_t twcASNTypeOCTET_STRING =
    twc::rootType("OCTET STRING", twcASNTagOCTET_STRING);
constexpr twcASNType_t twcASNTypeNULL_TYPE = twc::rootType("NULL", twcASNTagNULL_TYPE);
constexpr twcASNType_t twcASNTypeOBJECT_IDENTIFIER =
    twc::rootType("OBJECT IDENTIFIER", twcASNTagOBJECT_IDENTIFIER);
constexpr twcASNType_t twcASNTypeENUMERATED = twc::rootType("ENUMERATED", twcASNTagENUMERATED);
constexpr twcASNType_t twcASNTypeUTF8String = twc::rootType("UTF8String", twcASNTagUTF8String);
constexpr twcASNType_t twcASNTypeNumericString =
    twc::rootType("NumericString", twcASNTagNumericString);
constexpr twcASNType_t twcASNTypePrintableString =
    twc::rootType("PrintableString", twcASNTagPrintableString);
constexpr twcASNType_t twcASNTypeTeletexString =
    twc::rootType("TeletexString", twcASNTagTeletexString);
constexpr twcASNType_t twcASNTypeIA5String = twc::rootType("IA5String", twcASNTagIA5String);
constexpr twcASNType_t twcASNTypeUTCTime = twc::rootType("UTCTime", twcASNTagUTCTime);
constexpr twcASNType_t twcASNTypeGeneralizedTime =
    twc::rootType("GeneralizedTime", twcASNTagGeneralizedTime);
constexpr twcASNType_t twcASNTypeUniversalString =
    twc::rootType("UniversalString", twcASNTagUniversalString);
constexpr twcASNType_t twcASNTypeBMPString = twc::rootType("BMPString", twcASNTagBMPString);
