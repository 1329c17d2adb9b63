/*
 * Starts OpenSSL on first use and keeps the numbers of the identifiers added to it. The getters
 * for those numbers go through one static object, so whichever is called first triggers the whole
 * start: library, GOST engine, identifiers, then the engine for old keys. Later calls just read
 * the stored numbers.
 */
#include "k4proto/keys/openssl.h"

#include <openssl/engine.h>
#include <openssl/err.h>
#include <openssl/objects.h>

#include <array>

#include "k4proto/keys/oldkeys.h"
#include "k4proto/log.h"

namespace osslwrap {
namespace {

struct Identifiers {
    int oldKey, oldSignature, old2001Signature;
};

int identifier(const char* oid, const char* name) {
    // An identifier can be known already, say from the configuration; OpenSSL does not create it
    // twice.
    const int known = OBJ_txt2nid(oid);
    return known != NID_undef ? known : OBJ_create(oid, name, name);
}

void loadGost() {
    ENGINE* engine = ENGINE_by_id("gost");
    // The engine stays until the process ends.
    if (!engine || !ENGINE_init(engine) || !ENGINE_set_default(engine, ENGINE_METHOD_ALL))
        k4proto::log::error("OpenSSL has no GOST engine: {}", lastError());
    // Returns the lookup's reference; the one from `ENGINE_init` is kept.
    ENGINE_free(engine);
}

Identifiers start() {
    OPENSSL_init_crypto(OPENSSL_INIT_ADD_ALL_CIPHERS | OPENSSL_INIT_ADD_ALL_DIGESTS |
                            OPENSSL_INIT_LOAD_CONFIG | OPENSSL_INIT_ENGINE_DYNAMIC,
                        nullptr);
    loadGost();
    const Identifiers made{
        identifier("1.2.643.2.1.3.1.2", "gost2012tw"),
        identifier("1.2.643.2.1.3.1.2.1", "tw-GostR3411-2012-with-GostR3410-2012"),
        identifier("1.2.643.2.1.3.1.1.1", "id-twcsp-gost3410-2001")};
    // The numbers are passed in because calling `oldKeyNid()` from there would enter the static's
    // initialisation again.
    acceptOldKeys(made.oldKey, made.oldSignature);
    return made;
}

const Identifiers& identifiers() {
    static const Identifiers instance = start();
    return instance;
}

}  // namespace

void ensureOpenssl() {
    identifiers();
}
bool hasGostEngine() {
    ENGINE* const engine = ENGINE_by_id("gost");
    ENGINE_free(engine);
    return engine != nullptr;
}
int oldKeyNid() {
    return identifiers().oldKey;
}
int oldSignatureNid() {
    return identifiers().oldSignature;
}
int old2001SignatureNid() {
    return identifiers().old2001Signature;
}
int ogrnipNid() {
    return NID_OGRNIP;
}

std::string lastError() {
    std::array<char, 256> text;
    // Takes the newest error, cut to 255 characters if longer, and must run before the queue is
    // emptied.
    ERR_error_string_n(ERR_peek_last_error(), text.data(), text.size());
    ERR_clear_error();
    return text.data();
}

}  // namespace osslwrap
