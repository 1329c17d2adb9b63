#include "xcont/pkcs15.h"

#include <algorithm>
#include <new>

#include "containers/asn1.h"
#include "containers/pkcs15_vault.h"
#include "containers/xcont/generator.h"

using namespace pkcs15;

namespace {

/// Runs an operation and answers the code of its failure, or 0.
int run(auto&& operation) {
    const auto code = [](Failure failure) { return static_cast<int>(failure); };
    try {
        operation();
        return 0;
    } catch (const Failure failure) {
        return code(failure);
    } catch (const der::Malformed&) {
        return code(Failure::Malformed);
    } catch (const std::bad_alloc&) {
        return code(Failure::Malformed);
    }
}

/// The length that an operation answers, or 0 when it fails.
std::uint32_t lengthOf(auto&& operation) {
    std::size_t length = 0;
    run([&] { length = operation(); });
    return static_cast<std::uint32_t>(length);
}

View view(const void* data, std::size_t length) {
    return {static_cast<const std::uint8_t*>(data), length};
}

Bytes copyOf(const std::uint8_t* container) {
    return {container, container + ASN1_header_legth(container) + ASN1_get_block_length(container)};
}

struct Secrets {
    const void* key;
    std::size_t key_length;
    const std::uint8_t* seed;
    View password;
};

std::size_t create(const Form& form, const Secrets& secrets, std::uint16_t usage,
                   std::uint8_t* out) {
    Bytes container = authenticatedData(form, encapsulatedToken(form, secrets.key_length, usage));
    if (!out) return container.size();

    xcont::Generator generator(secrets.seed);
    const Random random = generator;
    const Token token = readToken(form, container);
    random.fill(token.salt);
    const Vault vault(token, secrets.password);
    vault.seal({secrets.seed, seed_length}, seedOf(token), random);
    vault.seal(view(secrets.key, secrets.key_length), keyOf(token), random);
    vault.authenticate(readAuthenticatedData(form, container), random);
    std::ranges::copy(container, out);
    return container.size();
}

/// Opens the seed or the key, and answers its length. Without `out`, only the password is checked.
std::size_t open(const Form& form, const std::uint8_t* container, Envelope (*object)(const Token&),
                 View password, std::uint8_t* out) {
    Bytes copy = copyOf(container);
    // The seed lies in the same place in both.
    if (formOf(copy) != &form) throw Failure::Malformed;
    const Token token = readToken(form, copy);
    const Envelope envelope = object(token);
    const Vault vault(token, password);
    // Callers of the other form find a wrong password by means of their own.
    if (&form == &gost2001 && !vault.fits(envelope.key)) throw Failure::WrongPassword;
    const std::size_t length = envelope.ciphertext.size() - 2;
    if (out) vault.open(envelope, {out, length});
    return length;
}

void update(const Form& form, std::uint8_t* container, View password, const std::uint8_t* seed) {
    Bytes copy = copyOf(container);
    const Token token = readToken(form, copy);
    const Vault vault(token, password);
    const AuthenticatedData data = readAuthenticatedData(form, copy);
    if (&form == &gost2012) vault.verify(data);
    const Envelope stored_seed = seedOf(token);
    xcont::Generator generator(seed);
    const Random random = generator;

    if (&form == &gost2001) {
        const Envelope stored_key = keyOf(token);
        if (!vault.fits(stored_key.key)) throw Failure::WrongPassword;
        Key key;
        vault.open(stored_key, key);
        vault.seal(key, stored_key, random);
    }
    kvr::Wiped<std::array<std::uint8_t, seed_length>> new_seed;
    random.fill(new_seed);
    vault.seal(new_seed, stored_seed, random);
    vault.authenticate(data, random);
    std::ranges::copy(copy, container);
}

std::size_t sealContent(const Form& form, View data, const type_u256* kek, std::uint8_t* out,
                        const Random& random) {
    Bytes tagged = envelopedData(form, data.size());
    const auto content = der::Reader(tagged).next().content;
    if (!out) return content.size();
    Vault(form, kek->bytes).seal(data, readEnvelope(der::Reader(content)), random);
    std::ranges::copy(content, out);
    return content.size();
}

std::size_t authenticate(const Form& form, View content, const type_u256* kek, std::uint8_t* out,
                         const Random& random) {
    if (!out) return authenticatedData(form, Bytes(content.size())).size();
    Bytes container = authenticatedData(form, content);
    Vault(form, kek->bytes).authenticate(readAuthenticatedData(form, container), random);
    std::ranges::copy(container, out);
    return container.size();
}

}  // namespace

uint32_t pkcs15_create_conteiner_2012(uint8_t* out, const TSecretKey* key, const uint8_t* seed,
                                      unsigned short usage, const void* password,
                                      unsigned char password_length, unsigned char key_type) {
    if (key_type != SEC_KEY_256 && key_type != SEC_KEY_512) return 0;
    const std::size_t key_length = key_type == SEC_KEY_256 ? 32 : 64;
    return lengthOf([&] {
        return create(gost2012, {key, key_length, seed, view(password, password_length)}, usage,
                      out);
    });
}

uint32_t pkcs15_create_conteiner_new(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                     const void* password, unsigned char password_length,
                                     unsigned short usage) {
    return lengthOf([&] {
        return create(gost2001, {key, 32, seed, view(password, password_length)}, usage, out);
    });
}

uint32_t pkcs15_create_conteiner(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                 const void* password, unsigned char password_length) {
    return pkcs15_create_conteiner_new(out, key, seed, password, password_length, no_usage);
}

int pkcs15_get_key_2012_key_type(const uint8_t* container, TSecretKey* key, const void* password,
                                 unsigned char password_length, gost_key_type* type) {
    *key = {};
    *type = {};
    return run([&] {
        const auto length =
            open(gost2012, container, keyOf, view(password, password_length), key->bytes);
        *type = length == 64 ? SEC_KEY_512 : SEC_KEY_256;
    });
}

int pkcs15_get_rnd_2012(const uint8_t* container, uint8_t* seed, const void* password,
                        unsigned char password_length) {
    std::fill_n(seed, seed_length, 0);
    return run([&] { open(gost2012, container, seedOf, view(password, password_length), seed); });
}

int pkcs15_get_key(const uint8_t* container, type_u256* key, const void* password,
                   unsigned char password_length) {
    if (key) *key = {};
    return run([&] {
        open(gost2001, container, keyOf, view(password, password_length),
             key ? key->bytes : nullptr);
    });
}

int pkcs15_get_rnd(const uint8_t* container, uint8_t* seed, const void* password,
                   unsigned char password_length) {
    if (seed) std::fill_n(seed, seed_length, 0);
    return run([&] { open(gost2001, container, seedOf, view(password, password_length), seed); });
}

int pkcs15_get_version(const uint8_t* container) {
    int version = 0;
    run([&] {
        Bytes copy = copyOf(container);
        const Form* form = formOf(copy);
        version = form == &gost2001 ? 1 : form == &gost2012 ? 2 : 0;
    });
    return version;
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
    return lengthOf([&] {
        return sealContent(gost2012, view(data, length), kek, out, {generator, next_seed});
    });
}

uint32_t pkcs15_content_create(const void* data, uint32_t length, const type_u256* kek, uint32_t,
                               uint8_t* out, random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return sealContent(gost2001, view(data, length), kek, out, {generator, next_seed});
    });
}

uint32_t CMS_AuthenticatedData_pkcs15_create_2012(const uint8_t* content, uint32_t length,
                                                  const type_u256* kek, uint32_t, uint8_t* out,
                                                  random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return authenticate(gost2012, view(content, length), kek, out, {generator, next_seed});
    });
}

uint32_t CMS_AuthenticatedData_pkcs15_create(const uint8_t* content, uint32_t length,
                                             const type_u256* kek, uint32_t, uint8_t* out,
                                             random_t* generator, random_seed_t* next_seed) {
    return lengthOf([&] {
        return authenticate(gost2001, view(content, length), kek, out, {generator, next_seed});
    });
}
