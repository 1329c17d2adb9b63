/*
 * Opens and renews CryptoPro key containers, which `provider::write` builds here from known keys.
 * Results are turned into text, so that one comparison covers the status, the key and the 40 bytes
 * of seed; a refusal has to leave both outputs zero. `open` passes a certificate along, and the
 * key that belongs to it is the one expected back. Updating needs a seeded generator and the right
 * password, and is checked by opening the result again.
 */
#include "quelcrypt/cryptopro.h"

#include "containers/quelcrypt/tests/keys.h"
#include "containers/quelcrypt/tests/provider.h"
#include "quelcrypt/library.h"

using namespace provider;

namespace {

const auto folder = testbed::certificates("2001");
const Bytes certificate = testbed::read(folder / "user.cer");

// The first key belongs to `certificate`, the other one does not.
const Bytes key = privateKey(folder / "user.key"), other_key = privateKey(folder / "root.key");

struct Opened {
    int status;
    std::string key, seed;
    bool operator==(const Opened&) const = default;
};

template <typename Open>
Opened opened(Open open) {
    // Zeros to begin with, so that anything a refused call writes can be seen.
    type_u256 found{};
    Bytes seed(40);
    const int status = open(seed.data(), &found);
    return {status, hex(found.bytes), hex(seed)};
}

Opened open(const Container& container, std::string_view password = "secret") {
    return opened([&](std::uint8_t* seed, type_u256* found) {
        return CryptoPro_conteiner_get(container.primary.data(), container.masks.data(),
                                       certificate.data(), seed, found, password.data(),
                                       password.size());
    });
}

// 32 bytes of key and 40 of seed, two digits each.
Opened nothing(int status) {
    return {status, std::string(64, '0'), std::string(80, '0')};
}

// The seed is the 32 bytes after the header at offset 2 and the first 8 after the one at 36, which
// makes 40.
std::string seedOf(const Container& container) {
    return hex(Bytes(container.masks.begin() + 4, container.masks.begin() + 36)) +
           hex(Bytes(container.masks.begin() + 38, container.masks.begin() + 46));
}

TEST(CryptoPro, KeysOfEveryKindOfRecord) {
    const std::string long_password(255, 'p');
    const struct {
        const char* what;
        Container container;
        std::string password;
    } cases[] = {
        {"one key", write({key}, "secret"), "secret"},
        {"without MAC", write({key}, "secret", {.mac = false}), "secret"},
        {"alone", write({key}, "secret", {.mac = false, .alone = true}), "secret"},
        {"the second of two", write({other_key, key}, "secret"), "secret"},
        {"no password", write({key}, ""), ""},
        {"long password and salt", write({key}, long_password, {.salt = 60}), long_password},
    };
    for (const auto& [what, container, password] : cases) {
        SCOPED_TRACE(what);
        EXPECT_EQ(open(container, password), (Opened{0, hex(key), seedOf(container)}));
    }
    // No certificate is given here, so the call cannot choose and hands out both keys in their
    // order.
    const Container both = write({other_key, key}, "secret");
    type_u256 second;
    EXPECT_EQ(opened([&](std::uint8_t* seed, type_u256* found) {
                  return CryptoPro_conteiner_get_no_pass_chek(
                      both.primary.data(), both.masks.data(), seed, found, &second, "secret", 6);
              }),
              (Opened{0, hex(other_key), seedOf(both)}));
    EXPECT_EQ(hex(second.bytes), hex(key));
}

TEST(CryptoPro, RefusalsWriteNothing) {
    // With a MAC a wrong password gives 11. Without one it only shows in a key that does not fit
    // the certificate, so the answer is 8, as for a container that holds another key.
    EXPECT_EQ(open(write({key}, "secret"), "Secret"), nothing(11));
    EXPECT_EQ(open(write({key}, "secret", {.mac = false}), "Secret"), nothing(8));
    EXPECT_EQ(open(write({other_key}, "secret")), nothing(8));

    const Container good = write({key}, "secret");
    const auto other = [](std::uint8_t byte) { return static_cast<std::uint8_t>(byte ^ 1); };
    // Each row is the answer, the offset and the new byte. A length of 0x7F at offset 3 would end
    // at 4 + 127 = 131, while a sequence with a one-byte length ends at 129 at most. A changed
    // byte of the key gives 11, like a wrong password.
    const struct {
        int status;
        std::size_t offset;
        std::uint8_t value;
    } masks[] = {{3, 0, 0x31},
                 {3, 2, 0x05},
                 {3, 3, 31},
                 {5, 3, 0x7F},
                 {6, 10, other(good.masks[10])},
                 {5, 1, 57}},
      keys[] = {{2, 2, 0x05},  {2, 3, 31}, {4, 3, 0x7F}, {11, 10, other(good.primary[10])},
                {2, 36, 0x05}, {4, 1, 39}};
    for (const auto& [status, offset, value] : masks) {
        Container changed = good;
        changed.masks[offset] = value;
        EXPECT_EQ(open(changed), nothing(status)) << "masks " << offset;
    }
    for (const auto& [status, offset, value] : keys) {
        Container changed = good;
        changed.primary[offset] = value;
        EXPECT_EQ(open(changed), nothing(status)) << "keys " << offset;
    }
    const Bytes longer = testbed::read(testbed::certificates("2012-512") / "user.cer");
    type_u256 unused;
    // The certificate has to be refused before anything else is touched, since the containers and
    // the seed are null.
    EXPECT_EQ(CryptoPro_conteiner_get(nullptr, nullptr, longer.data(), nullptr, &unused, "", 0), 7);
}

TEST(CryptoPro, UpdateChangesEverythingButTheKeys) {
    Container container = write({other_key, key}, "secret", {.salt = 40});
    const Container before = container;
    const auto update = [&](std::string_view password) {
        return CryptoPro_conteiner_update(container.primary.data(), container.masks.data(),
                                          password.data(), password.size());
    };
    // Has to come before `PRNG_init`: 9 is the answer without a seeded generator.
    EXPECT_EQ(update("secret"), 9);
    Bytes seed(40, 3);
    ASSERT_EQ(PRNG_init(seed.data()), 0);
    EXPECT_EQ(update("Secret"), 11);
    EXPECT_EQ(container, before);
    EXPECT_EQ(update("secret"), 0);
    EXPECT_EQ(open(container), (Opened{0, hex(key), seedOf(container)}));
    // Of all values, none stays.
    const auto parts = [](const Container& from) {
        // The slices leave out tags and lengths, which may well stay. The salt of 40 bytes, from
        // 38 to 78, is compared as 32 and 8, so that a change in one piece cannot hide that the
        // other stayed.
        const auto& [primary, masks] = from;
        return std::vector{Bytes(primary.begin() + 4, primary.begin() + 36),
                           Bytes(primary.begin() + 38, primary.begin() + 42),
                           Bytes(primary.begin() + 44, primary.begin() + 76),
                           Bytes(masks.begin() + 4, masks.begin() + 36),
                           Bytes(masks.begin() + 38, masks.begin() + 70),
                           Bytes(masks.begin() + 70, masks.begin() + 78),
                           Bytes(masks.begin() + 80, masks.begin() + 84)};
    };
    const auto old_parts = parts(before), new_parts = parts(container);
    for (std::size_t i = 0; i < old_parts.size(); ++i) EXPECT_NE(old_parts[i], new_parts[i]) << i;
}

TEST(CryptoPro, CertificateInTheHeader) {
    const Bytes element = der::element(0x85, certificate), first = der::element(0x80, Bytes{1, 2});
    const Bytes header = der::sequence(der::sequence(first, element)),
                without = der::sequence(der::sequence(first));
    const std::uint8_t* found = CryptoPro_conteiner_get_certificate(header.data());
    ASSERT_NE(found, nullptr);
    // The pointer leads to the certificate itself, past the header of element 0x85.
    EXPECT_TRUE(std::equal(certificate.begin(), certificate.end(), found));
    EXPECT_EQ(CryptoPro_conteiner_get_certificate(without.data()), nullptr);
}

}  // namespace
