#include "k3crypto/core/crypto.h"

#include "k3crypto/core/compathash.h"
#include "k3crypto/tests/started.h"

using namespace Crypto;
using namespace kvr::literals;
using namespace std::literals;
using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

using Bytes = std::vector<unsigned char>;
using CryptoTest = Started;

std::shared_ptr<Key> key(int first, StandartSbox sbox = StandartSbox::CryptoProA) {
    const auto key = load_key(counting<32>(first).data());
    key->set_sbox(sbox);
    return key;
}

Bytes plain(const Key& key) {
    Bytes out(keysize);
    key.dump_unmasked(out.data());
    return out;
}

Bytes digest(Hash_Context& hash, std::size_t size = 32) {
    const auto* bytes = hash.result();
    return {bytes, bytes + size};
}

template <class Data>
Bytes digest(Hash_Context&& hash, const Data& data, std::size_t size = 32) {
    EXPECT_TRUE(hash.hash(std::data(data), std::size(data)));
    return digest(hash, size);
}

constexpr auto iv = "4041424344454647"_hex;

TEST_F(CryptoTest, CiphersGoOnFromCallToCall) {
    const auto text = counting<24>(0);
    constexpr auto cfb = "cbe602a0bced216a96cb6400a85c30a4119ea7822a290c8f"_hex;
    Bytes out(24);
    const auto context = create_cfb_context(key(0), iv.data());
    context->encrypt(text.data(), out.data(), 13);
    context->encrypt(text.data() + 13, out.data() + 13, 11);
    EXPECT_THAT(out, ElementsAreArray(cfb));

    // The same key again leaves the chain alone; with the IV it starts anew.
    const auto back = create_cfb_context(key(0), iv.data());
    back->decrypt(out.data(), out.data(), 16);
    back->update_key_iv(key(0), nullptr, 0);
    back->decrypt(out.data() + 16, out.data() + 16, 8);
    EXPECT_THAT(out, ElementsAreArray(text));
    back->update_key_iv(key(0), iv.data(), iv.size());
    back->encrypt(text.data(), out.data(), 24);
    EXPECT_THAT(out, ElementsAreArray(cfb));
    EXPECT_DEATH(back->update_key_iv(key(0), iv.data(), 7), "iv_len");

    const auto chained = create_cbc_context(key(0), iv.data());
    chained->encrypt(text.data(), out.data(), 24);
    const auto blocks = create_ecb_context(key(9));
    blocks->update_key(key(0));
    blocks->decrypt(out.data(), out.data(), 8);
    for (std::size_t i = 0; i < 8; ++i) EXPECT_EQ(out[i] ^ iv[i], text[i]);
    EXPECT_DEATH(create_ecb_context(load_key(counting<32>(0).data())),
                 "no substitution table chosen");
}

TEST_F(CryptoTest, TheMacGoesOnAfterItsResult) {
    const auto text = counting<24>(0);
    const auto mac = create_imit_context(key(0));
    mac->imit(text.data(), 8);
    mac->result();
    mac->imit(text.data() + 8, 16);
    Bytes value(8);
    mac->result(value.data());
    EXPECT_THAT(value, ElementsAreArray("20af1bfc79e8beea"_hex));
    EXPECT_EQ(mac->result(), 0xfc1baf20);
    EXPECT_DEATH(mac->imit(text.data(), 12), "length % blockLength == 0");

    // A wrapped key's MAC starts with the UKM. Computed by libgcrypt.
    EXPECT_EQ(calculate_mac(counting<32>(0).data(), iv.data(), key(0)), 0x678368f9);
}

TEST_F(CryptoTest, MaskedKeysAreTheirValueWithoutTheMask) {
    const auto value = counting<32>(0x50), mask = counting<32>(0x10);
    for (const int masking : {TWC_MASK_XOR, TWC_MASK_ADD}) {
        // Bytes counting up from 0x50 and 0x10 differ by 0x40 each, and so do the words.
        auto bare = value;
        for (std::size_t i = 0; i < bare.size(); ++i)
            bare[i] =
                static_cast<unsigned char>(masking == TWC_MASK_XOR ? value[i] ^ mask[i] : 0x40);
        const auto masked = load_key(value.data(), mask.data(), masking),
                   open = load_key(bare.data());
        masked->set_sbox(StandartSbox::Hash94);
        open->set_sbox(StandartSbox::Hash94);
        EXPECT_EQ(compare_keys(masked, open), 0);
        EXPECT_THAT(plain(*masked), ElementsAreArray(value));
        Bytes stored(32), stored_mask(32);
        masked->dump_masked(stored.data(), stored_mask.data());
        EXPECT_THAT(stored_mask, ElementsAreArray(mask));
        EXPECT_NE(stored, Bytes(value.begin(), value.end()));
    }
    EXPECT_DEATH(load_key(value.data(), nullptr, 1), "Wrong Crypto::load_key params");
    EXPECT_DEATH(load_key(value.data(), mask.data(), 0), "Wrong Crypto::load_key params");
    EXPECT_EQ(compare_keys(key(1), key(2)), -compare_keys(key(2), key(1)));
    EXPECT_NE(compare_keys(key(1), key(2)), 0);
}

TEST_F(CryptoTest, HashesAreTheStandards) {
    const std::string_view text = "This is message, length=32 bytes";
    EXPECT_THAT(
        digest(std::move(*create_hash_context(StandartSbox::Hash94)), text),
        ElementsAreArray("2cefc2f7b7bdc514e18ea57fa74ff357e7fa17d652c75f69cb1be7893ede48eb"_hex));
    EXPECT_THAT(
        digest(std::move(*create_hash_12_context(256)), ""sv),
        ElementsAreArray("3f539a213e97c802cc229d474c6aa32a825a360b2a933a949fd925208d9ce1bb"_hex));
    const auto hash = create_hash_12_context(512);
    hash->hash(text.data(), text.size());
    const Bytes value = digest(*hash, 64);
    hash->hash(text.data(), text.size());
    EXPECT_EQ(digest(*hash, 64), value);
}

TEST_F(CryptoTest, TheCompatibleHashStaysAsItWas) {
    const auto text = counting<50>(0);
    const auto hash = create_compat_hash_context();
    hash->hash(text.data(), 31);
    hash->hash(text.data() + 31, 19);
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(digest(*hash),
                    ElementsAreArray(
                        "e24054fc1c779ef4f4d6b8c01d2e3ef0717c86bbdfe8205c1fe42781282d328e"_hex));
    EXPECT_FALSE(hash->hash(text.data(), 1));
    EXPECT_THAT(lines.back(), HasSubstr("attempt to hash more data after retrieving result"));
    EXPECT_THAT(
        digest(*create_compat_hash_context()),
        ElementsAreArray("c179d01057e1240728c1895729f1b82226ef93bce3d659eb8bf236290d04ca34"_hex));
}

/// The first block of the handshake's pseudo-random function.
Bytes firstBlock(HashFunctionType type) {
    const std::string_view label = "server finished";
    Bytes seed(label.begin(), label.end());
    std::ranges::copy(counting<32>(0x20), std::back_inserter(seed));
    const auto secret = counting<32>(0);
    const auto hmac = [&] {
        return create_hmac_context(secret.data(), secret.size(), StandartSbox::Hash94, type);
    };
    Bytes message = digest(std::move(*hmac()), seed);
    message.insert(message.end(), seed.begin(), seed.end());
    return digest(std::move(*hmac()), message);
}

TEST_F(CryptoTest, HmacIsTheGateways) {
    EXPECT_THAT(
        firstBlock(HashFunctionType::Gost94),
        ElementsAreArray("555bd5d242d8b78345e6b76befa40ed875e11047039abc35b39091ce180d58c8"_hex));
    EXPECT_THAT(
        firstBlock(HashFunctionType::Gost2012_256),
        ElementsAreArray("0632f484b563fc2ad6c576b90e2d6467a51709c1ff8510f7477f27c0ea30b300"_hex));

    // R 50.1.113, and a key that is hashed first because it is longer than a block.
    const auto text = "0126bdb87800af214341456563780100"_hex;
    const auto long_key = counting<65>(0);
    const auto short_key = digest(std::move(*create_hash_12_context(512)), long_key, 64);
    const auto hmac = [&](const auto& key) {
        return digest(std::move(*create_hmac_context(key.data(), key.size(), StandartSbox::None,
                                                     HashFunctionType::Gost2012_512)),
                      text, 64);
    };
    EXPECT_THAT(
        hmac(counting<32>(0)),
        ElementsAreArray("a59bab22ecae19c65fbde6e5f4e9f5d8549d31f037f9df9b905500e171923a77"
                         "3d5f1530f2ed7e964cb2eedc29e9ad2f3afe93b2814f79f5000ffc0366c251e6"_hex));
    EXPECT_EQ(hmac(long_key), hmac(short_key));
}

TEST_F(CryptoTest, DerivedKeysFollowTheCounter) {
    auto shared = K3Proto::readSharedKeys();
    shared.mix_key = counting<32>(0x80);
    K3Proto::System::setSharedKeys(shared);
    EXPECT_THAT(
        plain(*make_derived_key(key(0), iv.data(), 0x0102030405060708)),
        ElementsAreArray("45b1993ab02f970fcd054a5c1ab59b64055e276763422a85766226cc60011932"_hex));

    // With this key the first table is of no use, and the two forms go on differently.
    auto bytes = counting<32>(0);
    bytes[0] = 0x28;
    const auto retried = load_key(bytes.data());
    retried->set_sbox(StandartSbox::CryptoProA);
    EXPECT_THAT(
        plain(*make_derived_key(retried, iv.data(), 5)),
        ElementsAreArray("84806e2a25f1fffd86044af665a6e814541f6b618816f904577c962f4e7f9e08"_hex));
    EXPECT_THAT(
        plain(*make_derived_key_kernel_clone(retried, iv.data(), 5)),
        ElementsAreArray("f3cd4be903a3346e4b41c2693bff379edf62283f7f3bb76ea4b449afb7fe49e5"_hex));
}

TEST(Hexadecimal, IsReadAndWrittenByteByByte) {
    EXPECT_EQ(K3CRYPTO::bytesToHexString(Bytes{0, 1, 0xab}.data(), 3), "00 01 AB ");
    Bytes out{7};
    K3CRYPTO::bytesFromHexString("1ff 2\n0AB,3", out);
    EXPECT_THAT(out, ElementsAre(7, 0xff, 2, 0xab));
}

}  // namespace
