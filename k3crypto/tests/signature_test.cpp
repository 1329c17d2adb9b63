/*
 * Checks signatures and key agreement against values made by OpenSSL's GOST engine. Two fixed key
 * pairs stand for the two sides: "ours" signs, and each side derives a key from its own private
 * key and the other's public key. Signatures are tested through check_signature, which uses the
 * shared updater key, and through the signature context directly. Key agreement is repeated for
 * each protocol version on one context.
 */
#include "k3crypto/core/signature.h"

#include "k3crypto/tests/started.h"

using namespace Crypto;
using namespace kvr::literals;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

using SignatureTest = Started;

// Two keys that OpenSSL's GOST engine made, and what it signed and derived with them.
constexpr auto ours = "8d7ecbf232aa10bb87ca47efd6e5403ae9d567205ad46c62d3b8c3eba883849a"_hex;
constexpr auto our_public =
    "296376e7cb6e7178aa8c706686c1ca158396ad803aaaf00d59cbd4acb4e10609"
    "616d3dab6c0ec3626a5a570eb87f48e4da8d346e63da72653c6d520b07871c36"_hex;
constexpr auto theirs = "2c969acb7d10a20895aca5dd8b07258a7a1fdf4d0abd9033acf142bf0f9f5718"_hex;
constexpr auto their_public =
    "88594503b88444851ab80fdda7a7f080ba0527486581d871831b2c49968f4ad7"
    "9098d4bed94a2f669fd709f860687afa9179919c9f96794c3035134b19968bab"_hex;
const std::string signed_text = "update package";
constexpr auto engine_signature =
    "cd0ed650e9e2347abbd50e75047eb2509b5bda9827a5ca5c06594e650277ed93"
    "cc74240d78924d1d5e066b0a3dff32fe54d23f57255a382888ef4604d3af0b50"_hex;

TEST_F(SignatureTest, UpdatesAreCheckedWithTheSharedKey) {
    auto shared = K3Proto::readSharedKeys();
    // Only this key is replaced; the rest stay as readSharedKeys gave them. It has to be set
    // before check_signature is called, as that takes no key of its own.
    shared.updater_public_key = our_public;
    K3Proto::System::setSharedKeys(shared);
    const std::vector<char> data(signed_text.begin(), signed_text.end());
    const auto hex = K3CRYPTO::bytesToHexString(engine_signature.data(), engine_signature.size());
    EXPECT_TRUE(K3CRYPTO::check_signature(data, hex));

    // Nothing to check, no signature, and one of 65 bytes instead of 64 are refused for their
    // form. The last has the right form but belongs to another text, hence the different
    // complaint.
    const struct {
        std::vector<char> data;
        std::string signature;
        const char* complaint;
    } refused[] = {
        {{}, hex, "supplied empty data"},
        {data, "", "invalid signature"},
        {data, hex + "00 ", "invalid signature"},
        {{'x'}, hex, "signature error"},
    };
    for (const auto& [text, signature, complaint] : refused) {
        EXPECT_FALSE(K3CRYPTO::check_signature(text, signature));
        EXPECT_THAT(lines.back(), HasSubstr(complaint));
    }
}

TEST_F(SignatureTest, SignaturesBelongToKeyAndText) {
    const auto context = create_sig_context();
    std::array<unsigned char, 64> signature, public_key;
    // The private key goes in and the public key comes out, so the result can be compared with the
    // engine's.
    EXPECT_TRUE(context->generate_key_pair(public_key.data(), ours.data()));
    EXPECT_EQ(public_key, our_public);
    // A private key of zero has no valid public key and must be refused.
    EXPECT_FALSE(
        context->generate_key_pair(public_key.data(), std::array<unsigned char, 32>{}.data()));

    const auto hash = create_hash_12_context(256);
    hash->hash(signed_text.data(), signed_text.size());
    EXPECT_TRUE(context->sign(ours.data(), hash, signature.data()));
    // check returns 0 for a match, while sign returns true for success. The same hash serves
    // several calls, so neither may use it up.
    EXPECT_EQ(context->check(our_public.data(), hash, signature.data()), 0);
    EXPECT_NE(context->check(their_public.data(), hash, signature.data()), 0);
    // A hash that was given no text must not match either.
    EXPECT_NE(context->check(our_public.data(), create_hash_12_context(256), signature.data()), 0);
}

TEST_F(SignatureTest, BothSidesAgreeOnTheKeyOfTheirProtocol) {
    using enum K3Proto::ProtoVersion;
    const auto context = create_sig_context();
    const auto ukm = counting<8>(1);
    const auto agree = [&](const auto& public_key, const auto& private_key) {
        // Starts as zeros and stays so if make_key returns null, so a refusal shows up as a wrong
        // key and not as a crash.
        std::array<unsigned char, keysize> key{};
        const auto made = context->make_key(public_key.data(), private_key.data(), ukm.data());
        if (made) made->dump_unmasked(key.data());
        return key;
    };
    for (const auto& [version, expected] :
         {std::pair(OwnGost2001,
                    "c0c88f88dd9ea5b68b7347ed2d85307dfeff0b602f10f44e1870c6e901ad2bd2"_hex),
          std::pair(Gost2012,
                    "222d146d7ec21a9aefb476d527d331ce6fd6ad308e119be4fe1ea9f02003b247"_hex),
          std::pair(Gost2001,
                    "c0c88f88dd9ea5b68b7347ed2d85307dfeff0b602f10f44e1870c6e901ad2bd2"_hex)}) {
        // The context is reused, so the new version has to take effect with the next make_key. The
        // two 2001 versions give the same key, the 2012 one another.
        context->setProtoVer(version);
        EXPECT_EQ(agree(their_public, ours), expected);
        EXPECT_EQ(agree(our_public, theirs), expected);
    }
    // Has to come before the version is changed below, after which make_key ends the process.
    EXPECT_EQ(context->make_key(counting<64>(0).data(), ours.data(), ukm.data()), nullptr);
    // Setting an unknown version is accepted without complaint; the process ends only when a key
    // is made with it.
    context->setProtoVer(static_cast<K3Proto::ProtoVersion>(3));
    EXPECT_DEATH(agree(our_public, theirs), "unknown protocol version");
}

}  // namespace
