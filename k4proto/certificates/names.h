// The attributes of distinguished names, as certificates and revocation lists have them.
#pragma once

#include <array>

#include "k4proto/certificates/cert.h"

namespace crypto {

struct Attribute {
    const char* label;  // in Description::toString
    int nid;
    std::string Description::*value;
};
/// In the order of toString. The last one, the description, has no label and is not shown.
const std::array<Attribute, 16>& attributes();

}  // namespace crypto
