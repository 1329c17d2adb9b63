// Stands for another library with functions of the same names. No call may end up here.
#include <cstdlib>

#define NAMESAKE(name)                                      \
    extern "C" [[gnu::visibility("default")]] void name() { \
        std::abort();                                       \
    }

NAMESAKE(ASN1_get_block_length)
NAMESAKE(ASN1_header_legth)
NAMESAKE(ASN1_set_block_length)
NAMESAKE(ASN1_set_header)
NAMESAKE(pkcs15_create_conteiner)
NAMESAKE(pkcs15_create_conteiner_2012)
NAMESAKE(pkcs15_create_conteiner_new)
NAMESAKE(pkcs15_get_key)
NAMESAKE(pkcs15_get_key_2012_key_type)
NAMESAKE(pkcs15_get_rnd)
NAMESAKE(pkcs15_get_rnd_2012)
NAMESAKE(pkcs15_get_version)
NAMESAKE(pkcs15_update)
NAMESAKE(pkcs15_update_2012)
