#include <cstddef>
#include <cstdlib>

#include "gostcrypt/include/twcrypt/x509.h"

namespace {

twcX509Cert_st* certificateOf(twcX509CertChain_t* link) {
    return reinterpret_cast<twcX509Cert_st*>(reinterpret_cast<char*>(link) -
                                             offsetof(twcX509Cert_st, link));
}

void insert(twcX509CertChain_t* link, twcX509CertChain_t* prev, twcX509CertChain_t* next) {
    *link = {next, prev};
    prev->next = link;
    next->prev = link;
}

}  // namespace

twcStatus_t twcX509CertChainInit(twcX509CertChain_t* chain) {
    *chain = {chain, chain};
    return TWC_STATUS_OK;
}

twcStatus_t twcX509CertChainAddHead(twcX509CertChain_t* chain, twcX509Cert_st* cert) {
    insert(&cert->link, chain, chain->next);
    return TWC_STATUS_OK;
}

twcStatus_t twcX509CertChainAddTail(twcX509CertChain_t* chain, twcX509Cert_st* cert) {
    insert(&cert->link, chain->prev, chain);
    return TWC_STATUS_OK;
}

int twcX509CertChainForEach(twcX509CertChain_t* chain,
                            int (*callback)(twcX509Cert_st* cert, void* user), void* user) {
    for (twcX509CertChain_t *link = chain->next, *next; link != chain; link = next) {
        next = link->next;  // the callback may release the certificate
        if (const int result = callback(certificateOf(link), user)) return result;
    }
    return 0;
}

void twcX509CertChainFree(twcX509CertChain_t* chain) {
    for (twcX509CertChain_t *link = chain->next, *next; link != chain; link = next) {
        next = link->next;
        twcX509CertFree(certificateOf(link));
        std::free(certificateOf(link));
    }
    twcX509CertChainInit(chain);
}
