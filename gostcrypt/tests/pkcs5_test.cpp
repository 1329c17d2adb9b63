/*
 * Checks key derivation from a password, and encryption and authentication under the derived key.
 * The fixture fills one request that every call reads, and each test changes a few of its fields.
 * If the request has no key, encryption derives one for that call; once a derivation has put a key
 * into the request, later calls use it and leave the password alone. The order of changes in a
 * test therefore matters, since fields stay as the step before left them.
 */
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

// It has 25 bytes, three cipher blocks of 8 and one byte more, so the last block is a partial one.
constexpr std::string_view plaintext = "The quick brown fox jumps";

class Pkcs5 : public testing::Test {
protected:
    Pkcs5() {
        request.kdf = TWC_PBKDF2;
        request.prf = TWC_HMAC_2012_512;
        request.iterations = 2000;
        // The request points to the members of the fixture, so a test that assigns to password or
        // salt changes the request as well.
        request.password = &password;
        request.salt = &salt;
        request.encryptionScheme = TWC_PBES2;
        request.encryptionMode = TWC_MODE_CFB;
        request.macScheme = TWC_PBMAC1;
        request.macMode = TWC_MODE_MAC;
    }

    std::string encrypted() {
        Bytes out(plaintext.size());
        EXPECT_EQ(twcPKCS5Encrypt(&request, plaintext.data(), out.data(), out.size()),
                  TWC_STATUS_OK);
        return hex(out);
    }
    std::string mac(std::size_t length) {
        Bytes out(length);
        EXPECT_EQ(twcPKCS5MAC(&request, plaintext.data(), plaintext.size(), out.data(), length),
                  TWC_STATUS_OK);
        return hex(out);
    }

    binstr_t password = view(std::string_view("password"));
    binstr_t salt = view(std::string_view("saltsalt"));
    // Zeroed, so there is no key, no cipher parameters and no variant until a test sets them.
    twcPKCS5Request_t request{};
};

TEST_F(Pkcs5, PublishedKeys) {
    EXPECT_EQ(twc::pbkdf2_self_test(), TWC_STATUS_OK);
    for (const auto& vector : load("pbe")) {
        if (vector["function"] != "PBKDF2") continue;
        SCOPED_TRACE(vector["source"]);
        const Bytes secret = field(vector, "password"), extra = field(vector, "salt"),
                    expected = field(vector, "output");
        // The view does not own its bytes; secret and extra have to live until the derivations
        // below are done.
        password = view(secret);
        salt = view(extra);
        request.iterations = vector["iterations"];
        request.prf = vector["prf"] == "HMAC_GOSTR3411_94" ? TWC_HMAC_94 : TWC_HMAC_2012_512;
        // The key is written under the mask it was made with. Whatever the kind of mask, removing
        // it must give the published bytes.
        for (const auto mode : {TWC_MASK_NONE, TWC_MASK_XOR, TWC_MASK_ADD}) {
            Key key(Bytes(expected.size()), mode, Bytes(expected.size(), 0xA7));
            // Published vectors need not meet the lower limits on iterations and salt, so the
            // variant without those checks is used.
            ASSERT_EQ(twcPKCS5DeriveKeyNoCheck(&request, key), TWC_STATUS_OK);
            EXPECT_TRUE(request.key == key);
            Bytes plain(expected.size());
            binstr_t out = view(plain);
            genkey_unmask_to(key, &out);
            EXPECT_EQ(hex(plain), hex(expected));
        }
    }
}

// Computed with libgcrypt.
TEST_F(Pkcs5, EncryptsAndAuthenticatesUnderThePassword) {
    constexpr std::uint8_t iv[] = {0, 1, 2, 3, 4, 5, 6, 7};
    const twcPKCS5CipherParams_t with_iv{0, iv}, with_sbox{TWC_SBOX_CRYPTOPRO_A, iv};

    EXPECT_EQ(encrypted(), "28c45a1ef1b73296b51a79d09a44ba72c8a1d453a942e24803");
    // The code has 8 bytes. Asking for 4 gives its start, and asking for 10 leaves the last two
    // bytes zero.
    EXPECT_EQ(mac(8), "bbd95204f0f18640");
    EXPECT_EQ(mac(4), "bbd95204");
    EXPECT_EQ(mac(10), "bbd95204f0f186400000");
    request.cipherParams = &with_iv;
    EXPECT_EQ(encrypted(), "e3e957eba562b1b98eee44d417bd2e3a816f1a97596379e21f");
    EXPECT_EQ(mac(8), "63ed0c264c3fc15f");

    request.prf = TWC_HMAC_94;
    const std::string expected94 = "fbe6ad7ebb7eac806e56a695b2a8f9fbf70ac530dff0cf5132";
    EXPECT_EQ(encrypted(), expected94);
    EXPECT_EQ(mac(8), "fa8377a413facf6f");
    // The key derived inside the calls was for them alone and is not left in the request.
    EXPECT_EQ(request.key, nullptr);

    // The same with the derived key given, and an S-box that its prf does not stand for.
    Key key(Bytes(32));
    ASSERT_EQ(twcPKCS5DeriveKey(&request, key), TWC_STATUS_OK);
    // This function cannot derive the key, as the test of refusals shows, so success here means
    // that the given key is used without a derivation.
    request.prf = TWC_HMAC_2012_256;
    request.cipherParams = &with_sbox;
    EXPECT_EQ(encrypted(), expected94);

    Bytes text = bytes(expected94);
    EXPECT_EQ(twcPKCS5Decrypt(&request, text.data(), text.data(), text.size()), TWC_STATUS_OK);
    EXPECT_EQ(std::string(text.begin(), text.end()), plaintext);
}

// With the variant set, the salt "saltsalt" must count only as "salt". The comparison takes a
// plain derivation from 4 bytes, which needs the call without checks because the other wants at
// least 8. A salt of 3 bytes is too short for the variant.
TEST_F(Pkcs5, ShortSaltVariantTakesFourBytes) {
    Key whole(Bytes(32)), cut(Bytes(32));
    request.variant = TWC_PBKDF2_SHORT_SALT;
    ASSERT_EQ(twcPKCS5DeriveKey(&request, cut), TWC_STATUS_OK);
    request.variant = 0;
    salt.length = 4;
    ASSERT_EQ(twcPKCS5DeriveKeyNoCheck(&request, whole), TWC_STATUS_OK);
    EXPECT_TRUE(binstr_equals(&cut->key, &whole->key));
    request.variant = TWC_PBKDF2_SHORT_SALT;
    salt.length = 3;
    EXPECT_EQ(twcPKCS5DeriveKeyNoCheck(&request, whole), TWC_STATUS_BAD_ARGUMENT);
}

TEST_F(Pkcs5, RefusesWeakParametersAndOtherSchemes) {
    Key key(Bytes(32)), longest(Bytes(4096)), too_long(Bytes(4097));
    const Bytes bytes(33);
    // The limits are tried on both sides: 1000 iterations pass and 999 do not, and a salt may have
    // 8 to 32 bytes.
    const auto derive = [&](std::uint64_t iterations, std::size_t salt_length) {
        salt = view(std::span(bytes).first(salt_length));
        request.iterations = iterations;
        return twcPKCS5DeriveKey(&request, key);
    };
    EXPECT_EQ(derive(999, 8), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(derive(1000, 7), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(derive(1000, 33), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(request.key, nullptr);
    EXPECT_EQ(derive(1000, 8), TWC_STATUS_OK);
    EXPECT_EQ(derive(1000, 32), TWC_STATUS_OK);

    request.iterations = 1;
    // Even without the checks on iterations and salt, a key may have at most 4096 bytes.
    EXPECT_EQ(twcPKCS5DeriveKeyNoCheck(&request, longest), TWC_STATUS_OK);
    EXPECT_EQ(twcPKCS5DeriveKeyNoCheck(&request, too_long), TWC_STATUS_BAD_ARGUMENT);
    request.prf = TWC_HMAC_2012_256;
    EXPECT_EQ(twcPKCS5DeriveKeyNoCheck(&request, key), TWC_STATUS_BAD_FORMAT);
    request.kdf = 0;
    EXPECT_EQ(twcPKCS5DeriveKeyNoCheck(&request, longest), TWC_STATUS_BAD_FORMAT);
    EXPECT_TRUE(request.key == longest);  // the request points to it all the same

    std::uint8_t out[8];
    request.key = nullptr;  // a key would have to be derived, from too few iterations
    request.kdf = TWC_PBKDF2;
    EXPECT_EQ(twcPKCS5Encrypt(&request, "x", out, 1), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcPKCS5MAC(&request, "x", 1, out, 8), TWC_STATUS_BAD_ARGUMENT);
    // The iterations are still too few, so getting BAD_FORMAT instead of BAD_ARGUMENT shows that
    // the modes are checked before a key is derived.
    request.encryptionMode = TWC_MODE_CBC;
    request.macMode = TWC_MODE_CFB;
    EXPECT_EQ(twcPKCS5Encrypt(&request, "x", out, 1), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(twcPKCS5Decrypt(&request, "x", out, 1), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(twcPKCS5MAC(&request, "x", 1, out, 8), TWC_STATUS_BAD_FORMAT);
    // The modes are still wrong, yet the status changes: a missing password is noticed first.
    request.password = nullptr;
    EXPECT_EQ(twcPKCS5Encrypt(&request, "x", out, 1), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcpPKCS5GostDeriveKey94NoCheck(&request), TWC_STATUS_FAILED);
    EXPECT_EQ(twcpPKCS5GostDeriveKey2012NoCheck(&request), TWC_STATUS_FAILED);
}

}  // namespace
