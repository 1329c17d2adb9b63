#include "k4proto/tls/ciphers/methods.h"

#include <openssl/objects.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

namespace tls {
namespace {

std::uint64_t recordNumber(const void* data) {
    std::uint64_t number;
    std::memcpy(&number, data, sizeof number);
    return __builtin_bswap64(number);
}

Key keyFrom(const std::uint8_t* bytes) {
    Key key;
    std::copy_n(bytes, key.size(), key.data());
    return key;
}

/// A number of our own. OpenSSL has no engine for it, and so uses our methods themselves. The
/// identifier, which it wants to have, is never sent anywhere.
int numberFor(const char* name, std::ptrdiff_t last) {
    const int known = OBJ_sn2nid(name);
    if (known != NID_undef) return known;
    const auto identifier = "2.25.236635008505683640341169395965417979846." + std::to_string(last);
    return OBJ_create(identifier.c_str(), name, name);
}

int numberOf(const Suite& suite) {
    return numberFor(suite.name, &suite - suites.data() + 1);
}

/// Null when the number is none of ours.
const Suite* suiteOf(int number) {
    const auto found = std::ranges::find(suites, number, numberOf);
    return found == suites.end() ? nullptr : &*found;
}

// ---- ciphers

Cipher*& cipherIn(EVP_CIPHER_CTX* context) {
    return *static_cast<Cipher**>(EVP_CIPHER_CTX_get_cipher_data(context));
}

int stopCipher(EVP_CIPHER_CTX* context) {
    delete std::exchange(cipherIn(context), nullptr);
    return 1;
}

int startCipher(EVP_CIPHER_CTX* context, const unsigned char* key, const unsigned char* iv, int) {
    if (!key || !iv) return !key && !iv;  // they come together, or a call is for something else
    stopCipher(context);
    cipherIn(context) =
        suiteOf(EVP_CIPHER_CTX_get_nid(context))->makeCipher(keyFrom(key), iv).release();
    return 1;
}

int crypt(EVP_CIPHER_CTX* context, unsigned char* out, const unsigned char* in,
          std::size_t length) {
    return cipherIn(context)->crypt(in, out, length);
}

/// `behind`: the record has been counted already. Nothing else is possible, and above all no copy.
int controlCipher(EVP_CIPHER_CTX* context, int type, int behind, void* data) {
    return type == EVP_CTRL_TLSTREE &&
           cipherIn(context)->startRecord(recordNumber(data) - static_cast<std::uint64_t>(behind));
}

EVP_CIPHER* cipherMethod(const Suite& suite) {
    EVP_CIPHER* const made = EVP_CIPHER_meth_new(numberOf(suite), 1, sizeof(Key));
    EVP_CIPHER_meth_set_iv_length(made, suite.ivLength);
    EVP_CIPHER_meth_set_flags(made, EVP_CIPH_CTR_MODE | EVP_CIPH_NO_PADDING | EVP_CIPH_CUSTOM_IV |
                                        EVP_CIPH_ALWAYS_CALL_INIT | EVP_CIPH_CUSTOM_COPY);
    EVP_CIPHER_meth_set_impl_ctx_size(made, sizeof(Cipher*));
    EVP_CIPHER_meth_set_init(made, startCipher);
    EVP_CIPHER_meth_set_do_cipher(made, crypt);
    EVP_CIPHER_meth_set_cleanup(made, stopCipher);
    EVP_CIPHER_meth_set_ctrl(made, controlCipher);
    return made;
}

// ---- MACs. OpenSSL treats them as signatures: a key makes one of a digest.

/// What belongs to an operation with a key.
struct Operation {
    Key key;  // while one is made
    std::unique_ptr<Mac> mac;
};

Operation& operationIn(const EVP_PKEY_CTX* context) {
    return *static_cast<Operation*>(EVP_PKEY_CTX_get_data(context));
}
Mac& macIn(const EVP_MD_CTX* context) {
    return *operationIn(EVP_MD_CTX_get_pkey_ctx(context)).mac;
}

int startOperation(EVP_PKEY_CTX* context) {
    EVP_PKEY_CTX_set_data(context, new Operation);
    return 1;
}

int copyOperation(EVP_PKEY_CTX* to, const EVP_PKEY_CTX* from) {
    startOperation(to);
    if (const auto& mac = operationIn(from).mac) operationIn(to).mac = mac->copy();
    return 1;
}

void stopOperation(EVP_PKEY_CTX* context) {
    delete static_cast<Operation*>(EVP_PKEY_CTX_get_data(context));
}

int makeKey(EVP_PKEY_CTX* context, EVP_PKEY* key) {
    return EVP_PKEY_assign(key, macKeyType(), new Key(operationIn(context).key));
}

int addToMac(EVP_MD_CTX* context, const void* data, std::size_t length) {
    return macIn(context).add(static_cast<const std::uint8_t*>(data), length);
}

int startMac(EVP_PKEY_CTX*, EVP_MD_CTX* context) {
    EVP_MD_CTX_set_flags(context, EVP_MD_CTX_FLAG_NO_INIT);  // the digest has no state of its own
    EVP_MD_CTX_set_update_fn(context, addToMac);
    return 1;
}

int finishMac(EVP_PKEY_CTX*, unsigned char* out, std::size_t* length, EVP_MD_CTX* context) {
    std::array<std::uint8_t, 16> value;
    if (!macIn(context).value(value.data())) return 0;
    *length = static_cast<std::size_t>(EVP_MD_CTX_get_size(context));
    std::copy_n(value.data(), *length, out);
    return 1;
}

int controlKey(EVP_PKEY_CTX* context, int type, int length, void* data) {
    Operation& operation = operationIn(context);
    switch (type) {
        case EVP_PKEY_CTRL_SET_MAC_KEY:
            if (length != sizeof(Key)) return 0;
            operation.key = keyFrom(static_cast<const std::uint8_t*>(data));
            return 1;
        case EVP_PKEY_CTRL_MD: {
            // The engine's, when others have put it back while a context was made
            const Suite* const suite = suiteOf(EVP_MD_get_type(static_cast<EVP_MD*>(data)));
            if (!suite) return 0;
            const auto key =
                static_cast<const Key*>(EVP_PKEY_get0(EVP_PKEY_CTX_get0_pkey(context)));
            operation.mac = suite->makeMac(*key);
            return 1;
        }
        case EVP_PKEY_CTRL_DIGESTINIT:
            return 1;
        default:
            return -2;
    }
}

int controlMac(EVP_MD_CTX* context, int type, int, void* data) {
    if (type != EVP_MD_CTRL_TLSTREE) return 0;
    EVP_MD_CTX_set_flags(context, EVP_MD_CTX_FLAG_FINALISE);  // it is for this record alone
    return macIn(context).startRecord(recordNumber(data));
}

EVP_MD* macMethod(const Suite& suite) {
    EVP_MD* const made = EVP_MD_meth_new(numberOf(suite), NID_undef);
    EVP_MD_meth_set_result_size(made, suite.macLength);
    EVP_MD_meth_set_ctrl(made, controlMac);
    EVP_add_digest(made);
    return made;
}

}  // namespace

const std::array<Methods, suites.size()>& methods() {
    static const auto all = [] {
        std::array<Methods, suites.size()> made;
        std::ranges::transform(suites, made.begin(), [](const Suite& suite) {
            return Methods{cipherMethod(suite), macMethod(suite),
                           EVP_PKEY_asn1_new(macKeyType(), 0, OBJ_nid2sn(suite.mac), "")};
        });
        return made;
    }();
    return all;
}

int macKeyType() {
    static const int type = [] {
        const char* const name = "kvr-tls-mac";
        const int made = numberFor(name, 0);
        EVP_PKEY_ASN1_METHOD* const format = EVP_PKEY_asn1_new(made, 0, name, name);
        EVP_PKEY_asn1_set_free(format,
                               [](EVP_PKEY* key) { delete static_cast<Key*>(EVP_PKEY_get0(key)); });
        EVP_PKEY_asn1_add0(format);

        EVP_PKEY_METHOD* const use = EVP_PKEY_meth_new(made, 0);
        EVP_PKEY_meth_set_init(use, startOperation);
        EVP_PKEY_meth_set_copy(use, copyOperation);
        EVP_PKEY_meth_set_cleanup(use, stopOperation);
        EVP_PKEY_meth_set_keygen(use, nullptr, makeKey);
        EVP_PKEY_meth_set_signctx(use, startMac, finishMac);
        EVP_PKEY_meth_set_ctrl(use, controlKey, nullptr);
        EVP_PKEY_meth_add0(use);
        return made;
    }();
    return type;
}

}  // namespace tls
