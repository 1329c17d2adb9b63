// What the owner of a session hands out when a connection needs keys.
#pragma once

#include <vector>

#include "k4proto/keys/scontainer.h"

namespace k4proto {

struct CryptoBundle_t {
    K4SecContainer password;         // opens the key container
    std::vector<char> keyContainer;  // for mutual TLS
    K4SecContainer seed;             // 40 bytes for the random generator, for server-only TLS
};

}  // namespace k4proto
