// Signatures and key agreement through the public functions.
#define OPENSSL_SUPPRESS_DEPRECATED  // engines are the only way to the GOST algorithms of OpenSSL
#include <openssl/ec.h>
#include <openssl/engine.h>

#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/curve/signature.h"
#include "gostcrypt/lib/selftest.h"
#include "gostcrypt/tests/curves.h"

using namespace vectors;

namespace {

// The first part is taken by value, so appending to it leaves the caller's bytes as they were. Two
// 32-byte coordinates give a 64-byte public key, x first.
Bytes joined(Bytes a, const Bytes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

/// A context with its own memory, as callers build it.
struct Context : sign2012_ctx_t {
    // The base is zeroed before anything is loaded. `size` is set before the body runs, so the
    // buffers can be measured with it: 512 bits give a 64-byte secret and a 128-byte public key.
    explicit Context(const gost3410_param_t& set, std::uint32_t mask_mode = TWC_MASK_NONE)
        : sign2012_ctx_t{}, size(set.bits / 8) {
        // A nonzero result means failure. The destructor does not run for a constructor that
        // throws, so `genkey_pair_free` is not called in that case.
        if (genkey_pair_alloc(&pair, size, mask_mode, 2 * size)) throw std::bad_alloc();
        keys = &pair;
        EXPECT_EQ(__sign2012_ctx_init(this, &set), TWC_STATUS_OK);
    }
    // `keys` points into this very object, and the destructor frees `pair`. A copy would keep
    // pointing at the first object and free the same buffers again. Deleting the copy constructor
    // also rules out implicit moves.
    Context(const Context&) = delete;
    ~Context() { genkey_pair_free(&pair); }

    // An empty mask is passed as null, which means "not given", rather than as a view of no bytes.
    // Without a mask mode, callers can leave the argument out.
    void setSecret(const Bytes& secret, const Bytes& mask = {}) {
        const binstr_t source = view(secret), mask_source = view(mask);
        EXPECT_EQ(sign2012_info_load(this, &source, mask.empty() ? nullptr : &mask_source, nullptr,
                                     nullptr),
                  TWC_STATUS_OK);
        // The secret was handed over in the clear with its mask beside it, so masking has to
        // follow the load. It runs in every mode, TWC_MASK_NONE included.
        genkey_mask(&pair.secret);
    }
    // Nulls for the other three sources leave the secret, its mask and `k` alone, so a public key
    // can be replaced between two calls of `verify`.
    void setPublic(const Bytes& key) {
        const binstr_t source = view(key);
        EXPECT_EQ(sign2012_info_load(this, nullptr, nullptr, &source, nullptr), TWC_STATUS_OK);
    }
    Bytes publicKey() const {
        return {pair.public_key.data, pair.public_key.data + pair.public_key.length};
    }

    // Signs with a chosen nonce, which makes the result repeatable. The output is filled with 0xEE
    // first, so that a test expecting an error can also see that nothing was written.
    Bytes sign(const Bytes& digest, Bytes nonce, twcStatus_t expected = TWC_STATUS_OK) {
        k = view(nonce);
        Bytes signature(2 * size, 0xEE);
        EXPECT_EQ(sign2012_sign(this, signature.data(), digest.data()), expected);
        // `k` views the parameter `nonce`, which dies on return. Left in place it would dangle,
        // and `sign2012_generate_VKO` reads the same field as its ukm.
        k = {};
        return signature;
    }
    // No lengths are passed on, so the signature must hold 2 * `size` bytes and the digest `size`
    // bytes.
    twcStatus_t verify(const Bytes& signature, const Bytes& digest) {
        return sign2012_verify(this, signature.data(), digest.data());
    }

    // Bytes in a secret, a digest, one coordinate or one half of a signature: 32 for 256 bits, 64
    // for 512.
    const std::size_t size;
    genkey_pair_t pair{};
};

/// A published signature example.
struct Example {
    // Puts the fields into the layouts that the calls expect: x before y in the key, s before r in
    // the signature. The byte order within s and r is the one used when `flags` is 0.
    explicit Example(const Vector& v)
        : set(parameterSet(v["curve"])),
          secret(field(v, "private_key")),
          key(joined(field(v, "public_x"), field(v, "public_y"))),
          digest(field(v, "digest")),
          k(field(v, "k")),
          signature(joined(field(v, "s"), field(v, "r"))) {}
    const gost3410_param_t& set;
    Bytes secret, key, digest, k, signature;
};

// Takes each example through all three mask modes. The mask must change only how the secret is
// stored, so the public key and the signature have to come out the same each time.
TEST(Signature, PublishedExamples) {
    for (const auto& vector : load("signature")) {
        SCOPED_TRACE(vector["source"]);
        const Example example(vector);
        const Bytes mask(example.secret.size(), 0xA5);
        for (const std::uint32_t mode : {TWC_MASK_NONE, TWC_MASK_XOR, TWC_MASK_ADD}) {
            Context context(example.set, mode);
            context.setSecret(example.secret, mask);
            EXPECT_EQ(sign2012_create_pub_key(&context), TWC_STATUS_OK);
            EXPECT_EQ(context.publicKey(), example.key);

            // The order of bytes inside the halves follows the flag.
            Bytes big_endian = context.sign(example.digest, example.k);
            // Initialising the context has set TWC_SIGN_BIG_ENDIAN. Clearing it selects the byte
            // order of the examples for `sign` and `verify` alike.
            context.flags = 0;
            EXPECT_EQ(context.sign(example.digest, example.k), example.signature);
            EXPECT_EQ(context.verify(example.signature, example.digest), TWC_STATUS_OK);
            // The signature made under the flag is refused without it. The function that converts
            // it in place depends on the size: the RFC 4490 one for 32-byte halves, the TC26 one
            // for 64-byte halves.
            EXPECT_EQ(context.verify(big_endian, example.digest), TWC_STATUS_FAILED);
            (context.size == 32 ? twc::sign2001_rotate_DS_RFC4490
                                : twc::sign2012_rotate_DS_TC26)(big_endian.data());
            EXPECT_EQ(big_endian, example.signature);
        }

        // A generated pair is the same one, behind its mask.
        Context generated(example.set, TWC_MASK_XOR);
        // Only the mask matters here. The zero secret loaded with it is replaced by
        // `sign2012_generate_pair`, which takes the new secret in the clear and stores it under
        // this mask.
        generated.setSecret(Bytes(mask.size()), mask);
        EXPECT_EQ(sign2012_generate_pair(&generated, example.secret.data()), TWC_STATUS_OK);
        EXPECT_EQ(generated.publicKey(), example.key);
        Bytes stored = example.secret;
        // Under TWC_MASK_XOR the stored key is the secret with each byte xored by the mask: 0x3C
        // is kept as 0x3C ^ 0xA5 = 0x99.
        for (auto& byte : stored) byte ^= 0xA5;
        EXPECT_EQ(
            Bytes(generated.pair.secret.key.data, generated.pair.secret.key.data + generated.size),
            stored);
    }
}

TEST(Signature, RejectsWhatIsOutOfRangeOrChanged) {
    for (const auto& vector : load("signature")) {
        SCOPED_TRACE(vector["curve"]);
        const Example example(vector);
        Context context(example.set);
        context.flags = 0;
        context.setPublic(example.key);
        // The unchanged signature has to pass first, or the refusals below would prove nothing.
        ASSERT_EQ(context.verify(example.signature, example.digest), TWC_STATUS_OK);

        // Both halves must lie between 1 and q - 1, so these are the nearest values outside on
        // either side.
        const Bytes zero(context.size), order(example.set.q, example.set.q + context.size);
        const Bytes s(example.signature.begin(), example.signature.begin() + context.size);
        const Bytes r(example.signature.begin() + context.size, example.signature.end());
        // The last entry swaps two halves that are each in range, so it is the equation that has
        // to fail, not the range check.
        for (const Bytes& bad :
             {joined(zero, r), joined(s, zero), joined(order, r), joined(s, order), joined(r, s)})
            EXPECT_EQ(context.verify(bad, example.digest), TWC_STATUS_FAILED);
        Bytes digest = example.digest;
        digest[0] ^= 1;
        EXPECT_EQ(context.verify(example.signature, digest), TWC_STATUS_FAILED);

        // Coordinates have one form only, and belong to a point of the curve.
        Bytes key = example.key;
        key[0] ^= 1;
        // Loading does not look at the point: `setPublic` expects success even for this key. The
        // refusal comes from `verify`.
        context.setPublic(key);
        EXPECT_EQ(context.verify(example.signature, example.digest), TWC_STATUS_FAILED);
        context.setPublic(Bytes(2 * context.size));
        EXPECT_EQ(context.verify(example.signature, example.digest), TWC_STATUS_FAILED);
    }
}

TEST(Signature, SpecialNumbers) {
    for (const auto* set : {&gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
                            &gost3410_param_tc26_gost_3410_12_512_paramSetA}) {
        Context context(*set);
        const std::size_t size = context.size;
        const Bytes zero(size), order(set->q, set->q + size);
        Bytes one(size), after_order = order;
        // Numbers are little-endian, so byte 0 is the lowest. The increment carries nothing into
        // byte 1, which needs the lowest byte of q to be below 0xFF.
        one[0] = 1;
        ++after_order[0];

        // Gives the public key known contents, so that the two failing calls can be shown to leave
        // it untouched.
        context.setPublic(Bytes(2 * size));
        EXPECT_EQ(sign2012_generate_pair(&context, zero.data()), TWC_STATUS_BAD_ARGUMENT);
        EXPECT_EQ(sign2012_generate_pair(&context, order.data()), TWC_STATUS_FAILED);
        EXPECT_EQ(context.publicKey(), Bytes(2 * size));
        // The secret is reduced modulo the order: q + 1 becomes 1, and the public key is then the
        // base point itself. By the same rule q becomes 0, which is why it failed above.
        EXPECT_EQ(sign2012_generate_pair(&context, after_order.data()), TWC_STATUS_OK);
        EXPECT_EQ(context.publicKey(), joined({set->x, set->x + size}, {set->y, set->y + size}));

        // A digest that is a multiple of the order counts as 1.
        Bytes k(size, 0x21);
        // The digest q leaves 0 when reduced, and 0 is replaced by 1, so with the same `k` the
        // signature equals that of `one`. Verifying has to make the same replacement, hence the
        // zero digest passes.
        const Bytes signature = context.sign(order, k);
        EXPECT_EQ(signature, context.sign(one, k));
        EXPECT_EQ(context.verify(signature, zero), TWC_STATUS_OK);

        // No signature comes of a k that is one, and the old contents stay.
        EXPECT_EQ(context.sign(one, order, TWC_STATUS_SIGN_FAILED), Bytes(2 * size, 0xEE));
        EXPECT_EQ(context.sign(one, zero, TWC_STATUS_SIGN_FAILED), Bytes(2 * size, 0xEE));
        // A nonce of the wrong length is a bad argument, unlike one of the right length whose
        // value is unusable.
        EXPECT_EQ(context.sign(one, Bytes(8, 1), TWC_STATUS_BAD_ARGUMENT), Bytes(2 * size, 0xEE));
    }
}

/// What calls from the same place left on the stack.
[[gnu::noinline]] bool stackHolds(const Bytes& secret) {
    // Being kept out of line, this function gets a frame of its own, laid over the stack that an
    // earlier call from the same caller has used. It reaches 10 KiB deep.
    std::uint8_t left_over[10 * 1024];
    asm("" : "=m"(left_over));  // it counts as filled
    // Sixteen bytes in a row are enough to count as a find, so a copy that was only partly
    // overwritten is noticed too.
    return std::ranges::search(left_over, std::span(secret).first(16)).begin() !=
           std::end(left_over);
}

TEST(Signature, LeavesNoSecretsOnTheStack) {
    for (const auto& vector : load("signature")) {
        const Example example(vector);
        Context context(example.set);
        context.setSecret(example.secret);
        // With r, the private key follows from this part of s as well.
        const auto product = BigNumber(BN_new());
        const std::unique_ptr<BN_CTX, decltype([](BN_CTX* c) { BN_CTX_free(c); })> memory(
            BN_CTX_new());
        const Bytes r(example.signature.begin() + context.size, example.signature.end());
        // The product is r * d mod q, where d is the private key. Multiplying by the inverse of r
        // gives d back: with q = 7, r = 3 and d = 5 the product is 1, the inverse of 3 is 5, and 1
        // * 5 = 5.
        BN_mod_mul(product.get(), number(r).get(), number(example.secret).get(),
                   number({example.set.q, context.size}).get(), memory.get());
        const Bytes secrets[] = {example.secret, example.k,
                                 littleEndian(product.get(), context.size)};
        // Each secret gets a fresh signature, because the search and the checks themselves
        // overwrite the stack. The library is called directly, not through `Context::sign`, so
        // that it and `stackHolds` start from the same depth.
        for (const Bytes& secret : secrets) {
            context.k = view(example.k);
            Bytes signature(2 * context.size);
            ASSERT_EQ(sign2012_sign(&context, signature.data(), example.digest.data()),
                      TWC_STATUS_OK);
            EXPECT_FALSE(stackHolds(secret));
        }
        context.k = {};
    }
}

TEST(KeyAgreement, PublishedExamplesFromBothSides) {
    int examples = 0;
    for (const auto& v : load("vko-keg")) {
        if (!v["function"].get<std::string>().starts_with("VKO_GOSTR3410_2012")) continue;
        SCOPED_TRACE(v["source"]);
        const auto& set = parameterSet(v["curve"]);
        const Bytes ukm = field(v, "ukm"), secret = field(v, "private_key"),
                    expected = field(v, "output");
        const Bytes peer = joined(field(v, "peer_x"), field(v, "peer_y"));
        Bytes out(expected.size());
        EXPECT_EQ(twc::sign2012_agree_key(ukm.data(), ukm.size(), secret.data(), peer.data(),
                                          out.size(), &set, out.data()),
                  TWC_STATUS_OK);
        EXPECT_EQ(out, expected);
        ++examples;
        // The other side can be computed only where the example gives the peer's private key as
        // well.
        if (!v.contains("peer_private_key")) continue;
        Context own(set);
        own.setSecret(secret);
        ASSERT_EQ(sign2012_create_pub_key(&own), TWC_STATUS_OK);
        Bytes other(expected.size());
        // Swaps the roles: the peer's secret meets our public key, and the output must be the
        // same. The temporary buffers live until the end of this statement, so their pointers hold
        // during the call.
        EXPECT_EQ(
            twc::sign2012_agree_key(ukm.data(), ukm.size(), field(v, "peer_private_key").data(),
                                    own.publicKey().data(), other.size(), &set, other.data()),
            TWC_STATUS_OK);
        EXPECT_EQ(other, expected);
    }
    // Guards the filter above: if the names stopped matching, the loop would check nothing and
    // still pass.
    EXPECT_EQ(examples, 3);
}

TEST(KeyAgreement, TellsNothingToPointsOutsideTheGroup) {
    // On this curve, (x, 0) has order 2.
    const auto& set = gost3410_param_tc26_gost_3410_12_256_paramSetA;
    // Multiples of such a point P are only P and the point at infinity. A result would tell
    // whether the multiplier is odd: 3P = P, but 2P is infinity.
    const Bytes order_2 = joined(
        bytes("0x0100fe73f595ff158e974b44d478d9588744fe5c192ac47ea63075dce7a14aaa"), Bytes(32));
    const Bytes base = joined({set.x, set.x + 32}, {set.y, set.y + 32});
    Context context(set);
    context.setSecret(Bytes(32, 3));
    // Returns the output buffer even on failure, so that callers can compare it with `untouched`.
    // No ukm has been set at first, and agreement with `base` still succeeds.
    const auto agree = [&](const Bytes& peer, twcStatus_t expected) {
        Bytes point(64, 0xEE);
        EXPECT_EQ(sign2012_generate_VKO(&context, point.data(), peer.data()), expected);
        return point;
    };
    const Bytes untouched(64, 0xEE);
    EXPECT_NE(agree(base, TWC_STATUS_OK), untouched);
    EXPECT_EQ(agree(order_2, TWC_STATUS_FAILED), untouched);
    Bytes off_curve = base;
    // Byte 40 lies in y, which takes bytes 32 to 63, so x stays valid and the pair no longer fits
    // the curve.
    off_curve[40] ^= 1;
    EXPECT_EQ(agree(off_curve, TWC_STATUS_FAILED), untouched);
    Bytes not_reduced =
        base;  // x + p would need more than 32 bytes, but p itself has the residue 0
    std::copy_n(set.p, 32, not_reduced.begin());
    EXPECT_EQ(agree(not_reduced, TWC_STATUS_FAILED), untouched);

    context.setSecret(Bytes(32));
    EXPECT_EQ(agree(base, TWC_STATUS_FAILED), untouched);
    EXPECT_EQ(sign2012_create_pub_key(&context), TWC_STATUS_FAILED);
    // One byte more than the 32 of this curve. The ukm travels in `k`, and its length is refused
    // as a bad argument.
    Bytes long_ukm(33, 1);
    context.k = view(long_ukm);
    EXPECT_EQ(agree(base, TWC_STATUS_BAD_ARGUMENT), untouched);
}

TEST(SignatureContext, LoadsWhatIsGiven) {
    sign2012_ctx_t* context;
    // Reserves 32 bytes for the secret, 64 for the public key and 32 for `k`. The last is why a
    // `k` of 31 bytes is a length mismatch below.
    ASSERT_EQ(sign2012_ctx_alloc(&context, 32, TWC_MASK_XOR, 64, 32), TWC_STATUS_OK);
    const Bytes k(32, 7), short_k(31);
    const binstr_t source = view(k), short_source = view(short_k);
    EXPECT_EQ(sign2012_info_load(context, nullptr, nullptr, nullptr, &source), TWC_STATUS_OK);
    EXPECT_TRUE(binstr_equals(&context->k, &source));
    EXPECT_EQ(sign2012_info_load(context, nullptr, nullptr, nullptr, &short_source),
              TWC_STATUS_LENGTH_MISMATCH);
    // A call that gives nothing to load is an error of its own, distinct from a missing context.
    EXPECT_EQ(sign2012_info_load(context, nullptr, nullptr, nullptr, nullptr), TWC_STATUS_FAILED);
    EXPECT_EQ(sign2012_info_load(nullptr, nullptr, nullptr, nullptr, &source),
              TWC_STATUS_BAD_ARGUMENT);

    Bytes out(64, 0xEE);
    // Each operation must refuse with the same status and write nothing. Sharing `out` between
    // inputs and outputs does no harm, since the bytes are compared after the refusals.
    const auto all = [&](twcStatus_t expected) {
        EXPECT_EQ(sign2012_generate_pair(context, k.data()), expected);
        EXPECT_EQ(sign2012_create_pub_key(context), expected);
        EXPECT_EQ(sign2012_sign(context, out.data(), k.data()), expected);
        EXPECT_EQ(sign2012_verify(context, out.data(), k.data()), expected);
        EXPECT_EQ(sign2012_generate_VKO(context, out.data(), out.data()), expected);
        EXPECT_EQ(out, Bytes(64, 0xEE));
    };
    all(TWC_STATUS_BAD_ARGUMENT);  // no parameter set yet
    gost3410_param_t other = gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet;
    // Initialising accepts a size that is neither 256 nor 512; the operations are what refuse it.
    other.bits = 384;
    EXPECT_EQ(__sign2012_ctx_init(context, &other), TWC_STATUS_OK);
    all(TWC_STATUS_BAD_ARGUMENT);
    // Keys of the wrong length for the set.
    EXPECT_EQ(__sign2012_ctx_init(context, &gost3410_param_tc26_gost_3410_12_512_paramSetA),
              TWC_STATUS_OK);
    all(TWC_STATUS_BAD_ARGUMENT);
    // The call reports an error but still changes the context: the old set is dropped and the
    // flags return to their default.
    EXPECT_EQ(__sign2012_ctx_init(context, nullptr), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(context->params, nullptr);
    EXPECT_EQ(context->flags, TWC_SIGN_BIG_ENDIAN);
    sign2012_ctx_free(context);
    sign2012_ctx_free(nullptr);
}

/// The engine's name for an algorithm and a parameter set, and ours for the curve.
struct Peer {
    const char *algorithm, *parameters;
    // Refers to one of the library's constant sets, so copies of a `Peer` made by the test
    // framework stay valid.
    const gost3410_param_t& set;
};

class EngineTest : public testing::TestWithParam<Peer> {
protected:
    // Runs once before the first test of the suite, and `engine` is then shared by all of them.
    // The dynamic loader must be registered first, for it lets `ENGINE_by_id` find an engine kept
    // in a shared library.
    static void SetUpTestSuite() {
        ENGINE_load_dynamic();
        engine = ENGINE_by_id("gost");
        ASSERT_TRUE(engine && ENGINE_init(engine) && ENGINE_set_default(engine, ENGINE_METHOD_ALL));
    }
    static inline ENGINE* engine;
};

TEST_P(EngineTest, SignaturesPassOnTheOtherSide) {
    const auto& [algorithm, parameters, set] = GetParam();
    using KeyContext =
        std::unique_ptr<EVP_PKEY_CTX,
                        decltype([](EVP_PKEY_CTX* context) { EVP_PKEY_CTX_free(context); })>;
    using Key = std::unique_ptr<EVP_PKEY, decltype([](EVP_PKEY* key) { EVP_PKEY_free(key); })>;
    const KeyContext maker(EVP_PKEY_CTX_new_id(OBJ_txt2nid(algorithm), engine));
    EVP_PKEY* made = nullptr;
    ASSERT_TRUE(EVP_PKEY_keygen_init(maker.get()) == 1 &&
                EVP_PKEY_CTX_ctrl_str(maker.get(), "paramset", parameters) == 1 &&
                EVP_PKEY_keygen(maker.get(), &made) == 1);
    // Takes ownership of the generated key. `ec` below is only borrowed from it and must not be
    // freed.
    const Key key(made);
    const auto* ec = static_cast<const EC_KEY*>(EVP_PKEY_get0(key.get()));

    Context context(set);
    context.setSecret(littleEndian(EC_KEY_get0_private_key(ec), context.size));
    ASSERT_EQ(sign2012_create_pub_key(&context), TWC_STATUS_OK);
    const BigNumber x(BN_new()), y(BN_new());
    EC_POINT_get_affine_coordinates(EC_KEY_get0_group(ec), EC_KEY_get0_public_key(ec), x.get(),
                                    y.get(), nullptr);
    // Compares public keys before any signature, so that a mismatch of curves or byte order shows
    // up by itself.
    EXPECT_EQ(context.publicKey(),
              joined(littleEndian(x.get(), context.size), littleEndian(y.get(), context.size)));

    const KeyContext user(EVP_PKEY_CTX_new(key.get(), engine));
    for (std::uint8_t i = 0; i < 10; ++i) {
        Bytes digest(context.size, i), k(context.size, 0x35 + i), theirs(2 * context.size);
        // Makes byte 0 differ from the rest, for i = 3 the digest is 83 03 03 and so on. With
        // equal bytes throughout, reading the digest in reverse would go unnoticed.
        digest[0] = 0x80 | i;
        std::size_t length = theirs.size();
        ASSERT_EQ(EVP_PKEY_sign_init(user.get()), 1);
        ASSERT_EQ(EVP_PKEY_sign(user.get(), theirs.data(), &length, digest.data(), digest.size()),
                  1);
        // `flags` stay as initialised here, so both directions use big-endian halves, unlike the
        // published examples.
        EXPECT_EQ(context.verify(theirs, digest), TWC_STATUS_OK);
        const Bytes ours = context.sign(digest, k);
        ASSERT_EQ(EVP_PKEY_verify_init(user.get()), 1);
        EXPECT_EQ(
            EVP_PKEY_verify(user.get(), ours.data(), ours.size(), digest.data(), digest.size()), 1);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Curves, EngineTest,
    testing::Values(Peer{"gost2001", "0", gost3410_param_GostR3410_2001_CryptoPro_TestParamSet},
                    Peer{"gost2001", "A", gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet},
                    Peer{"gost2001", "B", gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet},
                    Peer{"gost2001", "C", gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet},
                    Peer{"gost2001", "XA", gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet},
                    Peer{"gost2001", "XB", gost3410_param_GostR3410_2001_CryptoPro_XchB_ParamSet},
                    Peer{"gost2012_256", "TCA", gost3410_param_tc26_gost_3410_12_256_paramSetA},
                    Peer{"gost2012_256", "TCB", gost3410_param_tc26_gost_3410_12_256_paramSetB},
                    Peer{"gost2012_256", "TCC", gost3410_param_tc26_gost_3410_12_256_paramSetC},
                    Peer{"gost2012_256", "TCD", gost3410_param_tc26_gost_3410_12_256_paramSetD},
                    Peer{"gost2012_512", "A", gost3410_param_tc26_gost_3410_12_512_paramSetA},
                    Peer{"gost2012_512", "B", gost3410_param_tc26_gost_3410_12_512_paramSetB},
                    Peer{"gost2012_512", "C", gost3410_param_tc26_gost_3410_12_512_paramSetC}),
    [](const auto& info) {
        // Names must be unique within the suite. Neither part is enough alone: "gost2001" occurs
        // with several sets, and "A" with two algorithms.
        return std::string(info.param.algorithm) + "_" + info.param.parameters;
    });

TEST(Signature, SelfTest) {
    EXPECT_EQ(twc::sign2012_self_test(), TWC_STATUS_OK);
}

}  // namespace
