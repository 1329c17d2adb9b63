/*
 * Tests containers of versions 1 and 2, which hold a private key and a 40-byte seed under a
 * password. Kind hides which functions serve a version, so one test can seal, open and update
 * three kinds alike and compare the results with what OpenSSL reads. The other tests cover sealing
 * without random bytes, the pointers into a container, the single steps of creation and a second
 * library with equal function names. The fixture seeds the generator before each test, because
 * sealing needs random bytes.
 */
#include "quelcrypt/pkcs15.h"

#include <dlfcn.h>

#include "containers/tests/keycontainer.h"
#include "quelcrypt/library.h"

using namespace sealed;

namespace {

const Bytes seed = counting(40, 100);

/// What the functions of the two forms have in common.
struct Kind {
    int version;
    std::size_t key_length, size;

    Bytes key() const { return counting(key_length, 1); }
    Bytes seal(std::uint16_t usage = 0x10) const {
        // Has room for either key length: a 32-byte key fills the front and the rest stays zero.
        // Version 1 reads the same front bytes as a type_u256.
        TSecretKey secret{};
        std::ranges::copy(key(), secret.bytes);
        const auto create = [&](std::uint8_t* out) {
            return version == 1
                       ? pkcs15_create_conteiner(out, reinterpret_cast<const type_u256*>(&secret),
                                                 seed.data(), password.data(), password.size(),
                                                 usage)
                       : pkcs15_create_conteiner_2012(out, &secret, seed.data(), password.data(),
                                                      password.size(), usage,
                                                      key_length == 32 ? SEC_KEY_256 : SEC_KEY_512);
        };
        // Without a buffer create returns the size alone. The size depends on the usage, so both
        // calls must be given the same one.
        Bytes out(create(nullptr));
        EXPECT_EQ(create(out.data()), out.size());
        return out;
    }
    /// The key with its type in front, and the seed.
    std::pair<Bytes, Bytes> open(const Bytes& container, std::string_view secret = password) const {
        TSecretKey found;
        // Version 1 has no key type and keeps this default. For version 2 the library sets it, and
        // it decides whether 32 or 64 bytes are returned.
        gost_key_type type = SEC_KEY_256;
        Bytes found_seed(40);
        if (version == 1) {
            type_u256 short_key;
            // Expects 0 for a wrong password too: the reading functions do not report it, and the
            // key comes out as other bytes.
            EXPECT_EQ(pkcs15_get_key(container.data(), &short_key, secret.data(), secret.size()),
                      0);
            std::ranges::copy(short_key.bytes, found.bytes);
            EXPECT_EQ(
                pkcs15_get_rnd(container.data(), found_seed.data(), secret.data(), secret.size()),
                0);
        } else {
            EXPECT_EQ(pkcs15_get_key_2012_key_type(container.data(), &found, secret.data(),
                                                   secret.size(), &type),
                      0);
            EXPECT_EQ(pkcs15_get_rnd_2012(container.data(), found_seed.data(), secret.data(),
                                          secret.size()),
                      0);
        }
        return {Bytes(found.bytes, found.bytes + (type == SEC_KEY_512 ? 64 : 32)), found_seed};
    }
    int update(Bytes& container, std::string_view secret = password) const {
        const auto update = version == 1 ? pkcs15_update : pkcs15_update_2012;
        return update(container.data(), secret.data(), secret.size());
    }
};
// Version, key length and container size for usage 0x10. The longer key adds just its own 32
// bytes: 866 + 32 = 898.
constexpr Kind kinds[] = {{1, 32, 786}, {2, 32, 866}, {2, 64, 898}};

class Pkcs15 : public testing::Test {
protected:
    Pkcs15() { EXPECT_EQ(PRNG_init(counting(40, 9).data()), 0); }
};

TEST_F(Pkcs15, OpenSslOpensWhatIsSealedAndUpdated) {
    for (const Kind& kind : kinds) {
        SCOPED_TRACE(kind.size);
        Bytes container = kind.seal();
        EXPECT_EQ(container.size(), kind.size);
        // Usage 0 takes one byte more than 0x10, so a buffer must not be sized by the kind alone.
        EXPECT_EQ(kind.seal(0).size(), kind.size + 1);
        EXPECT_EQ(pkcs15_get_version(container.data()), kind.version);
        EXPECT_EQ(kind.open(container), std::pair(kind.key(), seed));

        const Bytes before = container;
        // Unlike the reading functions, the update reports a wrong password, with 32, and then
        // leaves the container untouched.
        EXPECT_EQ(kind.update(container, "correct horsE"), 32);
        EXPECT_EQ(container, before);
        EXPECT_NE(kind.open(container, "correct horsE").first, kind.key());
        // The update keeps the key but puts in a new seed.
        EXPECT_EQ(kind.update(container), 0);
        const auto [key, new_seed] = kind.open(container);
        EXPECT_EQ(key, kind.key());
        EXPECT_NE(new_seed, seed);

        // OpenSSL gets the container as sealed and as updated, each with the seed it should hold,
        // so a mistake shared by the library's own writing and reading would still show.
        for (const auto& [bytes, stored] : {std::pair(before, seed), {container, new_seed}}) {
            OpenSsl openssl(bytes, kind.version, kind.version == 1 ? 32 : 4);
            EXPECT_EQ(openssl.key(kind.key_length), kind.key());
            EXPECT_EQ(openssl.seed(), stored);
            openssl.verify();
        }
        // The password is right this time, so the damage gives 31 and not the 32 of a wrong
        // password.
        container[kind.size / 2] ^= 1;
        EXPECT_EQ(kind.update(container), 31);
    }
}

TEST_F(Pkcs15, NothingIsSealedWithoutRandomBytes) {
    // Undoes the seeding by the fixture, so no random bytes can be had.
    TWC_to_QUEL_cleanup();
    const type_u256 key{};
    Bytes out(786, 0xEE);
    // Failure is reported as size 0. The 0xEE filling shows that the buffer was not written to.
    EXPECT_EQ(pkcs15_create_conteiner(out.data(), &key, seed.data(), "", 0, 0x10), 0u);
    EXPECT_EQ(out, Bytes(786, 0xEE));
    // Later tests in the same process need the library started again.
    TWC_to_QUEL_init();
}

TEST_F(Pkcs15, WaysThroughAContainer) {
    const Bytes container = kinds[1].seal();
    // The functions below return pointers into the container, not copies, so a distance can be
    // measured and the container must outlive them.
    const auto offset = [&](const std::uint8_t* element) { return element - container.data(); };
    const std::uint8_t* management = pkcs15_get_pkcs15content(container.data());
    EXPECT_EQ(offset(management), 155);
    const auto kek = pkcs15_get_pkcs15_KEK(management);
    EXPECT_EQ(offset(kek.salt), 182);
    EXPECT_EQ(kek.iterations, 2000);
    const auto cek = pkcs15_get_pkcs15_CEK(&container[283]);
    EXPECT_EQ(offset(cek.key_id), 294);
    EXPECT_EQ(offset(cek.ukm), 322);
    EXPECT_EQ(offset(cek.key), 336);
    EXPECT_EQ(offset(cek.mac), 370);
    const auto data = pkcs15_get_pkcs15_data(&container[376]);
    EXPECT_EQ(offset(data.iv), 401);
    EXPECT_EQ(offset(data.ciphertext), 422);

    // Given an element of another kind, each function answers with null pointers, which callers
    // have to check for.
    EXPECT_EQ(pkcs15_get_pkcs15content(&container[4]), nullptr);
    EXPECT_EQ(pkcs15_get_pkcs15_KEK(container.data()).salt, nullptr);
    EXPECT_EQ(pkcs15_get_pkcs15_CEK(container.data()).key_id, nullptr);
    EXPECT_EQ(pkcs15_get_pkcs15_data(container.data()).iv, nullptr);
}

TEST_F(Pkcs15, StepsOfCreation) {
    const type_u256 kek{{1, 2, 3}};
    const Bytes value = counting(32, 1);
    for (const auto seal : {pkcs15_content_create, pkcs15_content_create_2012}) {
        Bytes content(seal(value.data(), value.size(), &kek, 0, nullptr));
        EXPECT_EQ(seal(value.data(), value.size(), &kek, 0, content.data()), content.size());
        EXPECT_NE(pkcs15_get_pkcs15_CEK(&content[3]).mac, nullptr);
    }
    // A small but complete content: 30 08 spans the identifier of 3 bytes, the A0 header of 2 and
    // the octet string of 3 that holds 55.
    const Bytes encapsulated{0x30, 0x08, 0x06, 0x01, 0x2A, 0xA0, 0x03, 0x04, 0x01, 0x55};
    for (const auto enclose :
         {CMS_AuthenticatedData_pkcs15_create, CMS_AuthenticatedData_pkcs15_create_2012}) {
        const std::size_t size = enclose(nullptr, encapsulated.size(), &kek, 0, nullptr);
        Bytes out = encapsulated;
        // The content is read from the buffer the result is written to. It has to stand at the
        // front, with the buffer enlarged to the full size before the call.
        out.resize(size);
        EXPECT_EQ(enclose(out.data(), encapsulated.size(), &kek, 0, out.data()), size);
        EXPECT_EQ(out[0], 0x30);
        // A row of 0x30 has no content that could be found in it, which gives size 0.
        Bytes no_content(size, 0x30);
        EXPECT_EQ(enclose(no_content.data(), encapsulated.size(), &kek, 0, no_content.data()), 0u);
    }
}

// libxcont is linked too and has functions of the same names. Containers of 2001 open in both.
TEST_F(Pkcs15, BesideTheOtherLibrary) {
    const auto find = [](const char* name) {
        // The version tag picks the other library's function among those of the same name. A name
        // not found gives null, which passes the comparison below and is caught by ASSERT_TRUE.
        void* function = dlvsym(RTLD_DEFAULT, name, "XCONT_1.0");
        EXPECT_NE(function, reinterpret_cast<void*>(&pkcs15_get_key));
        return function;
    };
    // The compiler cannot check these signatures against the library. The password length is an
    // unsigned char, so 255 is the most that can be passed.
    const auto create =
        reinterpret_cast<std::uint32_t (*)(std::uint8_t*, const type_u256*, const std::uint8_t*,
                                           const void*, unsigned char, unsigned short)>(
            find("pkcs15_create_conteiner_new"));
    const auto get_key =
        reinterpret_cast<int (*)(const std::uint8_t*, type_u256*, const void*, unsigned char)>(
            find("pkcs15_get_key"));
    ASSERT_TRUE(create && get_key);

    const Kind& kind = kinds[0];
    const Bytes key = kind.key(), ours = kind.seal();
    Bytes theirs(kind.size);
    EXPECT_EQ(create(theirs.data(), reinterpret_cast<const type_u256*>(key.data()), seed.data(),
                     password.data(), password.size(), 0x10),
              kind.size);
    EXPECT_EQ(kind.open(theirs), std::pair(key, seed));
    type_u256 found;
    EXPECT_EQ(get_key(ours.data(), &found, password.data(), password.size()), 0);
    EXPECT_EQ(hex(found.bytes), hex(key));
    // Only the other library looks at the password.
    EXPECT_EQ(get_key(ours.data(), &found, "", 0), 32);
    EXPECT_EQ(pkcs15_get_key(ours.data(), &found, "", 0), 0);
}

}  // namespace
