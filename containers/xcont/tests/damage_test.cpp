// Containers that are cut, altered or opened under a wrong password, by the thousand.
#include <sys/random.h>

#include "containers/shared/asn1.h"
#include "containers/tests/quick_passwords.h"
#include "containers/xcont/tests/sealed.h"

using namespace sealed;

namespace {

// Set by the NoRandomBytes test to make getentropy below fail.
bool no_random = false;

}  // namespace

// The library finds this before the real one.
extern "C" [[gnu::visibility("default")]] int getentropy(void* buffer, size_t length) {
    // Asks getrandom, since getentropy would be this very function. Fewer bytes than wanted count
    // as failure too.
    return no_random || getrandom(buffer, length, 0) != static_cast<ssize_t>(length) ? -1 : 0;
}

namespace {

constexpr int malformed = 30, altered = 31, wrong_password = 32, no_random_bytes = 33;

// Each test runs once for each form, with a container sealed anew for it.
class Damage : public testing::TestWithParam<Kind> {
protected:
    const Kind& kind = GetParam();
    const Bytes container = kind.seal();

    /// A failed reader leaves zeros, a failed update the container.
    int openKey(const Bytes& damaged) const {
        const auto [status, bytes] = kind.openKey(damaged);
        if (status) {
            EXPECT_EQ(bytes, Bytes(32));
        }
        return status;
    }
    int openSeed(const Bytes& damaged) const {
        const auto [status, bytes] = kind.openSeed(damaged);
        if (status) {
            EXPECT_EQ(bytes, Bytes(40));
        }
        return status;
    }
    // Works on a copy, so one container serves a whole loop of damage.
    int update(const Bytes& damaged, std::string_view secret = password) const {
        Bytes copy = damaged;
        const int status = kind.update(copy, secret);
        if (status) {
            EXPECT_EQ(copy, damaged);
        }
        return status;
    }
};

TEST_P(Damage, WrongPassword) {
    for (const std::string_view wrong : {"correct hors", "correct horsE", ""}) {
        EXPECT_EQ(update(container, wrong), wrong_password);
        // Readers of the 2001 form check the password and report it. Those of 2012 answer 0 with
        // other bytes, so there the comparison of the bytes is what shows the wrong password.
        const auto key = kind.openKey(container, wrong), seed = kind.openSeed(container, wrong);
        EXPECT_EQ(key.status, kind.version == 1 ? wrong_password : 0);
        EXPECT_EQ(seed.status, kind.version == 1 ? wrong_password : 0);
        EXPECT_NE(key.bytes, kind.key());
        EXPECT_NE(seed.bytes, kind.seed());
    }
}

TEST_P(Damage, OtherForm) {
    const Kind& other = kind.version == 1 ? gost2012 : gost2001;
    EXPECT_EQ(other.openKey(container).status, malformed);
    EXPECT_EQ(other.openSeed(container).status, malformed);
    Bytes copy = container;
    EXPECT_EQ(other.update(copy), malformed);
    EXPECT_EQ(copy, container);
}

// The header tells the true size, as callers make sure. Readers need no more than the token.
TEST_P(Damage, EveryTruncation) {
    // Where the token ends in the sealed container of each form. From this size on, readers and
    // the version query succeed on a cut container.
    const std::size_t token_end = kind.version == 1 ? 674 : 690;
    // The first 4 bytes are the header, whose last two hold the length of the rest. A cut to 690
    // bytes gets 686, or 0x02AE, written as 02 and AE.
    for (std::size_t size = 4; size < container.size(); ++size) {
        SCOPED_TRACE(size);
        Bytes cut(container.begin(), container.begin() + size);
        cut[2] = static_cast<std::uint8_t>((size - 4) >> 8);
        cut[3] = static_cast<std::uint8_t>(size - 4);
        const int expected = size < token_end ? malformed : 0;
        ASSERT_EQ(openKey(cut), expected);
        ASSERT_EQ(openSeed(cut), expected);
        ASSERT_EQ(pkcs15_get_version(cut.data()), expected ? 0 : kind.version);
        // An update also reads what follows the token, so it rejects every cut, even those that
        // readers accept.
        ASSERT_EQ(update(cut), malformed);
    }
}

TEST_P(Damage, EveryAlteredByte) {
    for (std::size_t i = 0; i < container.size(); ++i)
        for (const int change : {0x01, 0x80, 0xFF}) {
            SCOPED_TRACE(testing::Message() << "byte " << i << ", change " << change);
            Bytes changed = container;
            changed[i] ^= change;
            // A changed header may announce more than there is: 82 turned into 83 takes in a third
            // length byte. The buffer grows with zeros to the announced size, because callers owe
            // the library that much memory.
            const std::size_t announced =
                ASN1_header_legth(changed.data()) + ASN1_get_block_length(changed.data());
            changed.resize(std::max(changed.size(), announced));
            // The status is not fixed here, as some changes do no harm to a reader. The helpers
            // still check that a failure leaves zeros.
            openKey(changed);
            openSeed(changed);
            pkcs15_get_version(changed.data());
            const int status = update(changed);
            // Of the form of 2012, everything from the token on is protected.
            if (kind.version == 2 && i >= 148) {
                ASSERT_NE(status, 0);
            }
        }
}

TEST_P(Damage, NoRandomBytes) {
    no_random = true;
    EXPECT_EQ(update(container), no_random_bytes);
    // The filler 0xEE shows whether a failed creation has written anything.
    Bytes out(container.size(), 0xEE);
    const Bytes key = kind.key(), seed = kind.seed();
    EXPECT_EQ(
        pkcs15_create_conteiner_2012(out.data(), reinterpret_cast<const TSecretKey*>(key.data()),
                                     seed.data(), 0x10, "", 0, 1),
        0u);
    EXPECT_EQ(out, Bytes(container.size(), 0xEE));
    // Must be reset for the tests that follow. The checks above are EXPECT, not ASSERT, so a
    // failed one still gets here. The last update shows that only the random bytes were lacking.
    no_random = false;
    EXPECT_EQ(update(container), 0);
}

INSTANTIATE_TEST_SUITE_P(, Damage, testing::Values(gost2001, gost2012), [](const auto& info) {
    return info.param.version == 1 ? "Gost2001" : "Gost2012";
});

TEST(DamageCodes, TellWhatWasAltered) {
    // Offsets into a container of the 2012 form, each with the status after one flipped bit.
    // Damage to the salt or the wrapped MAC key looks like a wrong password, since either way the
    // MAC key cannot be unwrapped.
    const std::pair<std::size_t, int> cases[] = {
        {7, malformed},         // a tag
        {62, wrong_password},   // the wrapped MAC key
        {184, wrong_password},  // the salt
        {239, altered},         // a tag inside the token
        {430, altered},         // the seed
        {660, altered},         // the private key
        {700, altered},         // an attribute
        {736, altered},         // the digest
        {802, altered},         // the MAC
    };
    const Bytes container = gost2012.seal();
    for (const auto& [position, code] : cases) {
        Bytes changed = container;
        changed[position] ^= 1;
        EXPECT_EQ(gost2012.update(changed), code) << position;
    }
    Bytes changed = container;
    // Readers do not verify the whole container, so the key still opens although the seed is
    // damaged.
    changed[430] ^= 1;
    EXPECT_EQ(gost2012.openKey(changed).bytes, gost2012.key());
}

}  // namespace
