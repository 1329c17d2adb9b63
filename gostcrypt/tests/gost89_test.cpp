#include "gostcrypt/crypto/cipher/gost89.h"

#include <map>
#include <thread>

#include "gostcrypt/tests/vectors.h"

using namespace vectors;

namespace {

const std::map<std::string, twcSbox_t> sboxes = {
    {"id-GostR3411-94-TestParamSet", TWC_SBOX_GOSTR3411_94_TEST},
    {"id-GostR3411-94-CryptoProParamSet", TWC_SBOX_GOSTR3411_94_CRYPTOPRO},
    {"id-Gost28147-89-TestParamSet", TWC_SBOX_GOST28147_TEST},
    {"id-Gost28147-89-CryptoPro-A-ParamSet", TWC_SBOX_CRYPTOPRO_A},
    {"id-Gost28147-89-CryptoPro-B-ParamSet", TWC_SBOX_CRYPTOPRO_B},
    {"id-Gost28147-89-CryptoPro-C-ParamSet", TWC_SBOX_CRYPTOPRO_C},
    {"id-Gost28147-89-CryptoPro-D-ParamSet", TWC_SBOX_CRYPTOPRO_D},
    {"id-tc26-gost-28147-param-Z", TWC_SBOX_TC26_Z},
};

TEST(Gost89Sbox, BuiltInSetsAreThePublishedOnes) {
    std::size_t compared = 0;
    for (const auto& vector : load("parameters")) {
        if (vector["kind"] != "sbox") continue;
        const auto* sbox = twc::gost89::preparedSbox(sboxes.at(vector["name"]));
        ASSERT_NE(sbox, nullptr);
        for (int x = 0; x < 16; ++x)
            for (int k = 0; k < 8; ++k) {
                const auto digits = vector["K" + std::to_string(k + 1)].get<std::string>();
                const int packed = sbox->packed[4 * x + k / 2] >> 4 * (k % 2) & 15;
                ASSERT_EQ(packed, kvr::hexDigit(digits[x])) << vector["name"] << k << x;
            }
        ++compared;
    }
    EXPECT_EQ(compared, sboxes.size());
    EXPECT_EQ(twc::gost89::preparedSbox(TWC_SBOX_DEFAULT),
              twc::gost89::preparedSbox(TWC_SBOX_TC26_Z));
}

TEST(Gost89Sbox, OwnObjectsArePreparedOnce) {
    const auto* model = twc::gost89::preparedSbox(TWC_SBOX_CRYPTOPRO_B);
    const auto* other = twc::gost89::preparedSbox(TWC_SBOX_CRYPTOPRO_C);
    twcGost89Sbox_t own{};
    const auto address = reinterpret_cast<twcSbox_t>(&own);
    EXPECT_EQ(twc::gost89::preparedSbox(address), nullptr);
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back(
            [&] { EXPECT_EQ(twcGost89SboxInit(address, model->packed), TWC_STATUS_OK); });
    threads.clear();
    EXPECT_EQ(twcGost89SboxInit(address, other->packed), TWC_STATUS_OK);
    twcGost89SboxFree(address);
    ASSERT_EQ(twc::gost89::preparedSbox(address), &own);
    EXPECT_EQ(std::memcmp(&own, model, sizeof own), 0);

    twcGost89Sbox_t packed{};
    std::memcpy(packed.packed, model->packed, sizeof packed.packed);
    EXPECT_EQ(twcGost89SboxInit(reinterpret_cast<twcSbox_t>(&packed), nullptr), TWC_STATUS_OK);
    EXPECT_EQ(std::memcmp(&packed, model, sizeof packed), 0);

    EXPECT_EQ(twcGost89SboxInit(TWC_SBOX_CRYPTOPRO_B, other->packed), TWC_STATUS_OK);
    EXPECT_EQ(std::memcmp(&own, model, sizeof own), 0);
    EXPECT_EQ(twcGost89SboxInit(0, model->packed), TWC_STATUS_BAD_ARGUMENT);
}

TEST(Gost89, RunsOfBlocksMatchPublishedCiphertexts) {
    const auto check = [](const twc::Gost89& cipher, const Vector& vector) {
        const Bytes plain = field(vector, "plaintext"), expected = field(vector, "ciphertext");
        for (std::size_t length = 8; length <= plain.size(); length += 8) {
            Bytes data(plain.begin(), plain.begin() + length);
            cipher.encrypt(data.data(), data.data(), length / 8);
            EXPECT_EQ(hex(data), hex({expected.data(), length})) << vector["source"];
            cipher.decrypt(data.data(), data.data(), length / 8);
            EXPECT_EQ(hex(data), hex({plain.data(), length})) << vector["source"];
        }
    };
    twc::Gost89 cipher;
    for (const auto& vector : load("gost28147")) {
        if (vector["mode"] != "ecb") continue;
        cipher.setKey(*twc::gost89::preparedSbox(sboxes.at(vector["sbox"])),
                      field(vector, "key").data(), false);
        check(cipher, vector);
    }
    for (const auto& vector : load("gost3413")) {
        if (vector["mode"] != "ecb" || vector["cipher"] != "magma") continue;
        cipher.setMagmaKey(field(vector, "key").data());
        check(cipher, vector);
    }
}

TEST(Gost89, MacRunsBesideAnEncryption) {
    const auto& sbox = *twc::gost89::preparedSbox(TWC_SBOX_TC26_Z);
    const twc::gost89::RoundKeys keys{1, 0x80000002, 3, 0xFFFFFFFF, 5, 6, 0x70000007, 8};
    twc::gost89::Halves block{1, 2}, mac{3, 4};
    const auto encrypted = twc::gost89::encrypt(sbox, keys, block),
               step = twc::gost89::macStep(sbox, keys, mac);
    twc::gost89::encryptWithMac(sbox, keys, block, mac);
    EXPECT_EQ(std::pair(block.n1, block.n2), std::pair(encrypted.n1, encrypted.n2));
    EXPECT_EQ(std::pair(mac.n1, mac.n2), std::pair(step.n1, step.n2));
}

}  // namespace
