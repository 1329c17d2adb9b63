/*
 * Measures GOST R 34.10 signing, verifying and key agreement on two curves. Each library has a
 * class whose constructor makes a key pair and a first signature, so that verify() has something
 * valid to check whichever operation runs first. The methods then do one operation each on what
 * was prepared. Key agreement, where a class has it, uses the object's own public key as the
 * peer's.
 */
#include <gcrypt.h>
#include <openssl/evp.h>
#include <openssl/objects.h>

#include <memory>

#include "gostcrypt/crypto/calls.h"
#include "testbed/peers/peers.h"

namespace {

using bench::must;
using bench::Row;
using Buffer = std::vector<std::uint8_t>;

constexpr std::uint8_t ukm[8] = {1, 2, 3, 4, 5, 6, 7, 8};

/// One curve, with a key pair for each library.
struct Curve {
    const char* name;
    const gost3410_param_t& set;
    const char *engine_algorithm, *engine_parameters;
    const char* gcrypt_curve;
    // Bytes of a coordinate, derived from the set: 256 bits give 32. Digests have this length and
    // signatures twice as much.
    std::size_t size = set.bits / 8;
};

class Ours {
public:
    explicit Ours(const Curve& curve) : curve_(curve) {
        // The order matters: the context must have its curve before the pair is generated, and the
        // pair before anything is signed.
        must(!sign2012_ctx_alloc(&context_, curve.size, TWC_MASK_NONE, 2 * curve.size, curve.size));
        __sign2012_ctx_init(context_, &curve.set);
        must(!sign2012_generate_pair(context_, digest_.data()));
        std::fill_n(context_->k.data, curve.size, 0x6B);
        sign();
    }
    // A copy would free the same context twice.
    Ours(const Ours&) = delete;
    ~Ours() { sign2012_ctx_free(context_); }

    void sign() { must(!sign2012_sign(context_, signature_.data(), digest_.data())); }
    void verify() { must(!sign2012_verify(context_, signature_.data(), digest_.data())); }
    void agree() {
        std::uint8_t key[32];
        must(!twc::sign2012_agree_key(ukm, sizeof ukm, context_->keys->secret.key.data,
                                      context_->keys->public_key.data, sizeof key, &curve_.set,
                                      key));
    }

private:
    const Curve& curve_;
    sign2012_ctx_t* context_;
    // Sized from `curve_`, which must therefore be declared, and so initialized, before them.
    Buffer digest_ = Buffer(curve_.size, 0x35), signature_ = Buffer(2 * curve_.size);
};

class Engine {
public:
    explicit Engine(const Curve& curve) : digest_(curve.size, 0x35), signature_(2 * curve.size) {
        const int algorithm = OBJ_txt2nid(curve.engine_algorithm);
        EVP_PKEY_CTX* maker = EVP_PKEY_CTX_new_id(algorithm, bench::gostEngine());
        // Success is exactly 1: these functions can also return negative numbers for errors, which
        // would pass as true.
        must(EVP_PKEY_keygen_init(maker) == 1 &&
             EVP_PKEY_CTX_ctrl_str(maker, "paramset", curve.engine_parameters) == 1 &&
             EVP_PKEY_keygen(maker, &key_) == 1);
        EVP_PKEY_CTX_free(maker);
        // One context for each operation, in the order sign, verify, agree, because a context is
        // initialized for one kind of use.
        for (auto& context : contexts_) context = EVP_PKEY_CTX_new(key_, bench::gostEngine());
        must(EVP_PKEY_sign_init(contexts_[0]) == 1 && EVP_PKEY_verify_init(contexts_[1]) == 1);
        sign();
    }
    Engine(const Engine&) = delete;
    ~Engine() {
        for (auto* context : contexts_) EVP_PKEY_CTX_free(context);
        EVP_PKEY_free(key_);
    }

    void sign() {
        // Room in the buffer on entry, length of the signature on return, so it is set anew each
        // time.
        std::size_t length = signature_.size();
        must(EVP_PKEY_sign(contexts_[0], signature_.data(), &length, digest_.data(),
                           digest_.size()) == 1);
    }
    void verify() {
        must(EVP_PKEY_verify(contexts_[1], signature_.data(), signature_.size(), digest_.data(),
                             digest_.size()) == 1);
    }
    void agree() {
        std::uint8_t key[32];
        std::size_t length = sizeof key;
        // Unlike the other two contexts, this one is initialized within the call, so its setup is
        // part of the measured time.
        must(EVP_PKEY_derive_init(contexts_[2]) == 1 &&
             EVP_PKEY_derive_set_peer(contexts_[2], key_) == 1 &&
             EVP_PKEY_CTX_ctrl(contexts_[2], -1, EVP_PKEY_OP_DERIVE, EVP_PKEY_CTRL_SET_IV,
                               sizeof ukm, const_cast<std::uint8_t*>(ukm)) > 0 &&
             EVP_PKEY_derive(contexts_[2], key, &length) == 1);
    }

private:
    EVP_PKEY* key_ = nullptr;
    EVP_PKEY_CTX* contexts_[3];
    Buffer digest_, signature_;
};

class Gcrypt {
public:
    explicit Gcrypt(const Curve& curve) {
        gcry_sexp_t request;
        must(!gcry_sexp_build(&request, nullptr, "(genkey (ecc (curve %s) (flags gost)))",
                              curve.gcrypt_curve));
        must(!gcry_pk_genkey(&pair_, request));
        gcry_sexp_release(request);
        // These are new expressions, not views into `pair_`; each of them has to be released on
        // its own.
        secret_ = gcry_sexp_find_token(pair_, "private-key", 0);
        public_ = gcry_sexp_find_token(pair_, "public-key", 0);
        const Buffer digest(curve.size, 0x35);
        must(!gcry_sexp_build(&data_, nullptr, "(data (flags gost) (value %b))",
                              static_cast<int>(digest.size()), digest.data()));
        must(!gcry_pk_sign(&signature_, data_, secret_));
    }
    Gcrypt(const Gcrypt&) = delete;
    ~Gcrypt() {
        for (auto* part : {pair_, secret_, public_, data_, signature_}) gcry_sexp_release(part);
    }

    // libgcrypt allocates a new signature each time; `signature_` stays as it is for verify().
    void sign() {
        gcry_sexp_t signature;
        must(!gcry_pk_sign(&signature, data_, secret_));
        gcry_sexp_release(signature);
    }
    void verify() { must(!gcry_pk_verify(signature_, data_, public_)); }

private:
    gcry_sexp_t pair_, secret_, public_, data_, signature_;
};

const Curve curves[] = {
    {"256 bits, A", gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, "gost2012_256", "A",
     "GOST2001-CryptoPro-A"},
    {"512 bits, A", gost3410_param_tc26_gost_3410_12_512_paramSetA, "gost2012_512", "A",
     "GOST2012-512-tc26-A"},
};

const bench::Rows rows([] {
    std::vector<Row> list;
    for (const auto& curve : curves) {
        // One object serves all rows of its curve, and key generation happens here, outside the
        // measured calls. The calls share the object, which goes when the last of them does.
        const auto ours = std::make_shared<Ours>(curve);
        const auto engine = std::make_shared<Engine>(curve);
        const auto gcrypt = std::make_shared<Gcrypt>(curve);
        const std::string name = std::string("GOST R 34.10, ") + curve.name;
        list.push_back({name + ", sign", 0, [=] { ours->sign(); }, [=] { engine->sign(); },
                        [=] { gcrypt->sign(); }});
        list.push_back({name + ", verify", 0, [=] { ours->verify(); }, [=] { engine->verify(); },
                        [=] { gcrypt->verify(); }});
        // There is no call for libgcrypt here, as Gcrypt has no agree().
        list.push_back({name + ", agree", 0, [=] { ours->agree(); }, [=] { engine->agree(); }, {}});
    }
    return list;
});

}  // namespace
