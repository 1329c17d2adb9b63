/*
 * Joins the C interface of the key containers to the shared pkcs15 code. Entry points wrap raw
 * pointers and lengths in views, choose the form gost2001 or gost2012, and hand over to create,
 * update, open, sealContent or authenticate. Failures in there come out through lengthOf as length
 * 0 and through run as a status. No state outlives a call: a generator is built for one creation
 * or update, while the step functions at the end use the caller's.
 */
#include "xcont/pkcs15.h"

#include <algorithm>

#include "containers/shared/pkcs15_container.h"
#include "containers/xcont/generator.h"
#include "gostcontexts/calls.h"

using namespace pkcs15;
using kvr::gost::view;

namespace {

// Without `out` no generator is built, so asking for the length uses up no random bytes. Otherwise
// the generator is started from the very seed that the container will store.
std::uint32_t create(const Form& form, const Secrets& secrets, std::uint16_t usage,
                     std::uint8_t* out) {
    return lengthOf([&] {
        if (!out) return pkcs15::create(form, secrets, usage, nullptr, {});
        xcont::Generator generator(secrets.seed.data());
        return pkcs15::create(form, secrets, usage, out, generator);
    });
}

// Does all its work on a copy and writes that back as the last step, so a throw anywhere before
// leaves the caller's container untouched. The parts are read and the password is tested before
// the generator is made, so a malformed container or a wrong password is reported ahead of a lack
// of random bytes.
void update(const Form& form, std::uint8_t* container, View password, const std::uint8_t* seed) {
    Bytes copy = copyOf(container);
    const Token token = readToken(form, copy);
    const Vault vault(token, password);
    const AuthenticatedData data = readAuthenticatedData(form, copy);
    // The form of 2012 is verified as a whole before anything in it changes. That of 2001 has its
    // password tested further down, against the wrapping of the stored key.
    if (&form == &gost2012) vault.verify(data);
    const Envelope stored_seed = seedOf(token);
    xcont::Generator generator(seed);
    const Random random = generator;

    if (&form == &gost2001) {
        const Envelope stored_key = keyOf(token);
        // This test must come before open and seal: with a wrong password, open would yield other
        // bytes, and seal would then put them in the place of the real key.
        if (!vault.fits(stored_key.key)) throw Failure::WrongPassword;
        Key key;
        vault.open(stored_key, key);
        vault.seal(key, stored_key, random);
    }
    renewSeed(vault, stored_seed, data, random);
    std::ranges::copy(copy, container);
}

}  // namespace

uint32_t pkcs15_create_conteiner_2012(uint8_t* out, const TSecretKey* key, const uint8_t* seed,
                                      unsigned short usage, const void* password,
                                      unsigned char password_length, unsigned char key_type) {
    // The type alone decides how much is read from `key`: 32 bytes for SEC_KEY_256, 64 for
    // SEC_KEY_512. Other types get 0, the answer for failure.
    if (key_type != SEC_KEY_256 && key_type != SEC_KEY_512) return 0;
    const std::size_t key_length = key_type == SEC_KEY_256 ? 32 : 64;
    return create(gost2012,
                  {view(key, key_length), view(seed, seed_length), view(password, password_length)},
                  usage, out);
}

uint32_t pkcs15_create_conteiner_new(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                     const void* password, unsigned char password_length,
                                     unsigned short usage) {
    return create(gost2001,
                  {view(key, 32), view(seed, seed_length), view(password, password_length)}, usage,
                  out);
}

uint32_t pkcs15_create_conteiner(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                 const void* password, unsigned char password_length) {
    return pkcs15_create_conteiner_new(out, key, seed, password, password_length, no_usage);
}

int pkcs15_get_key_2012_key_type(const uint8_t* container, TSecretKey* key, const void* password,
                                 unsigned char password_length, gost_key_type* type) {
    *key = {};
    *type = {};
    // Both outputs are zeroed before this, so they stay zero if open throws. The type follows from
    // the length that open returns: 64 gives SEC_KEY_512, anything else SEC_KEY_256.
    return run([&] {
        const auto length = open(gost2012, container, keyOf, view(password, password_length),
                                 Password::Taken, key->bytes);
        *type = length == 64 ? SEC_KEY_512 : SEC_KEY_256;
    });
}

int pkcs15_get_rnd_2012(const uint8_t* container, uint8_t* seed, const void* password,
                        unsigned char password_length) {
    std::fill_n(seed, seed_length, 0);
    return run([&] {
        open(gost2012, container, seedOf, view(password, password_length), Password::Taken, seed);
    });
}

int pkcs15_get_key(const uint8_t* container, type_u256* key, const void* password,
                   unsigned char password_length) {
    if (key) *key = {};
    return run([&] {
        // A null `key` goes on as a null output, which leaves just the check of the password.
        open(gost2001, container, keyOf, view(password, password_length), Password::Checked,
             key ? key->bytes : nullptr);
    });
}

int pkcs15_get_rnd(const uint8_t* container, uint8_t* seed, const void* password,
                   unsigned char password_length) {
    if (seed) std::fill_n(seed, seed_length, 0);
    return run([&] {
        open(gost2001, container, seedOf, view(password, password_length), Password::Checked, seed);
    });
}

int pkcs15_get_version(const uint8_t* container) {
    return versionOf(container);
}

int pkcs15_update_2012(uint8_t* container, const void* password, unsigned char password_length,
                       const uint8_t* seed) {
    return run([&] { update(gost2012, container, view(password, password_length), seed); });
}

int pkcs15_update(uint8_t* container, const void* password, unsigned char password_length,
                  const uint8_t* seed) {
    return run([&] { update(gost2001, container, view(password, password_length), seed); });
}

uint32_t pkcs15_content_create_2012(const void* data, uint32_t length, const type_u256* kek,
                                    uint32_t, uint8_t* out, random_t* generator,
                                    random_seed_t* next_seed) {
    // `kek` is used directly as the 32-byte key, with no password involved. The generator and
    // next_seed travel together as one source of random bytes.
    return lengthOf([&] {
        return sealContent(gost2012, view(data, length), kek->bytes, out, {generator, next_seed});
    });
}

uint32_t pkcs15_content_create(const void* data, uint32_t length, const type_u256* kek, uint32_t,
                               uint8_t* out, random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return sealContent(gost2001, view(data, length), kek->bytes, out, {generator, next_seed});
    });
}

uint32_t CMS_AuthenticatedData_pkcs15_create_2012(const uint8_t* content, uint32_t length,
                                                  const type_u256* kek, uint32_t, uint8_t* out,
                                                  random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return authenticate(gost2012, view(content, length), kek->bytes, out,
                            {generator, next_seed});
    });
}

uint32_t CMS_AuthenticatedData_pkcs15_create(const uint8_t* content, uint32_t length,
                                             const type_u256* kek, uint32_t, uint8_t* out,
                                             random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return authenticate(gost2001, view(content, length), kek->bytes, out,
                            {generator, next_seed});
    });
}
