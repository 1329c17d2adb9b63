#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"

#include <gtest/gtest.h>
#include <twcrypt.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "common/hex.h"
#include "core/messages/codes.h"

using namespace TWCryptWrapper;
using namespace kvr::literals;

namespace {

/// The key and initial value of the standard's example for Magma in CFB mode, in place of the
/// shared ones.
class ExampleKeys {
public:
    ExampleKeys() {
        std::ofstream(path_)
            << "stored_key = ffeeddccbbaa99887766554433221100f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff\n"
               "stored_iv = 1234567890abcdef234567890abcdef1\n";
        setenv("KVR_KEYS_FILE", path_.c_str(), 1);
    }
    ~ExampleKeys() { std::filesystem::remove(path_); }

private:
    const std::string path_ = testing::TempDir() + "example-keys-" + std::to_string(getpid());
} exampleKeys;

constexpr auto plaintext = "92def06b3c130a59db54c704f8189d204a98fb2e67a8024c"_hex;
constexpr auto ciphertext = "db37e0e266903c830d46644c1f9a089c24bdd2035315d38b"_hex;

using Bytes = std::vector<unsigned char>;

Bytes convert(int (*function)(const KvrSecContainer&, KvrSecContainer&),
              std::span<const unsigned char> bytes) {
    KvrSecContainer in, out;
    in.assign(bytes.data(), bytes.size());
    EXPECT_EQ(function(in, out), 0);
    return {out.data(), out.data() + out.size()};
}

TEST(TWCryptWrapper, StoredSecretsFollowTheStandardsExample) {
    for (const std::size_t length : {24u, 16u, 9u, 1u}) {
        const auto plain = std::span(plaintext).first(length),
                   cipher = std::span(ciphertext).first(length);
        EXPECT_EQ(convert(gost15_encrypt_cfb_simple, plain), Bytes(cipher.begin(), cipher.end()));
        EXPECT_EQ(convert(gost15_decrypt_cfb_simple, cipher), Bytes(plain.begin(), plain.end()));
    }
}

TEST(TWCryptWrapper, AFailureLeavesTheOutputAsItWas) {
    const KvrSecContainer nothing;
    KvrSecContainer out("before");
    EXPECT_EQ(gost15_encrypt_cfb_simple(nothing, out), kvr::result::notEncrypted);
    EXPECT_EQ(gost15_decrypt_cfb_simple(nothing, out), kvr::result::notDecrypted);
    EXPECT_EQ(std::string(out.data(), out.data() + out.size()), "before");
}

TEST(TWCryptWrapper, TakesTheLibraryAwayFromNobody) {
    // The library for the newer gateways holds it from its own load on.
    if (twcStatus() == TWC_STATUS_OK) twcRelease();
    ASSERT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
    {
        std::jthread converting([](std::stop_token stop) {
            while (!stop.stop_requested()) convert(gost15_decrypt_cfb_simple, ciphertext);
        });
        int lost = 0;
        for (int round = 0; round < 20000; ++round) {
            ASSERT_EQ(twcAcquire(), TWC_STATUS_OK);
            for (int i = 0; i < 20; ++i) lost += twcStatus() != TWC_STATUS_OK;
            twcRelease();
        }
        EXPECT_EQ(lost, 0);
    }
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);

    EXPECT_EQ(check_and_init_twcrypt(), 1);
    EXPECT_EQ(check_and_init_twcrypt(), 0);
    convert(gost15_decrypt_cfb_simple, ciphertext);
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    twcCleanup();
}

}  // namespace
