#include "k4proto/tls/ciphers/suites.h"

#include <openssl/objects.h>

namespace tls {

constinit const std::array<Suite, 3> suites{{
    {"kvr-tls-gost89", NID_gost89_cnt_12, NID_gost_mac_12, 8, 4, false, makeGost89Cipher,
     makeGost89Mac},
    {"kvr-tls-magma", NID_magma_ctr_acpkm, NID_magma_mac, 4, 8, true, makeMagmaCipher,
     makeMagmaMac},
    {"kvr-tls-kuznyechik", NID_kuznyechik_ctr_acpkm, NID_kuznyechik_mac, 8, 16, true,
     makeKuznyechikCipher, makeKuznyechikMac},
}};

}  // namespace tls
