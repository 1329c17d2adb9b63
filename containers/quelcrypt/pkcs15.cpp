/*
 * Gives C callers the containers after PKCS #15 by handing each task, with the Form of 2001 or
 * 2012, to the shared pkcs15 code. Creating, opening and updating have one local helper each,
 * which turns failures into a length of 0 or a status. The functions at the end walk through a
 * container: pkcs15_get_pkcs15content finds the element that pkcs15_get_pkcs15_KEK reads, and the
 * caller goes on to the objects behind it. Their results point into the container, so they last no
 * longer than its buffer.
 */
#include "quelcrypt/pkcs15.h"

#include <algorithm>

#include "containers/shared/pkcs15_container.h"
#include "gostcontexts/calls.h"
#include "quelcrypt/library.h"

using namespace pkcs15;
using der::elementAt, der::Reader, der::valueOr;
using kvr::gost::view;

namespace {

/// Here the password's key comes from the first 4 bytes of the salt.
const Form short_salt_2012 = [] {
    // Only the derivation is replaced; the rest of the form stays that of gost2012.
    Form form = gost2012;
    form.derive = [](twcPKCS5Request_t* request) {
        request->variant = TWC_PBKDF2_SHORT_SALT;
        return twcpPKCS5GostDeriveKey2012NoCheck(request);
    };
    return form;
}();

/// Random bytes for one operation.
class Generator {
public:
    Generator() { TWCrypt_init_test(); }
    // The result points at next_seed_, so the Generator has to outlive it. The calls below pass a
    // temporary as an argument, and that lives until the call has returned.
    operator Random() { return {nullptr, &next_seed_}; }

private:
    kvr::Wiped<random_seed_t> next_seed_;
};

std::uint32_t create(const Form& form, const Secrets& secrets, std::uint16_t usage,
                     std::uint8_t* out) {
    return lengthOf([&] { return create(form, secrets, usage, out, Generator()); });
}

int open(const Form& form, const std::uint8_t* container, Envelope (*object)(const Token&),
         View password, std::uint8_t* out, std::size_t* length = nullptr) {
    return run([&] {
        // `object` picks what is opened, keyOf or seedOf. The password is taken as it is, so
        // success doesn't mean that it was right. `length` is written only after success, which
        // pkcs15_get_key_2012_key_type relies on.
        const auto opened = open(form, container, object, password, Password::Taken, out);
        if (length) *length = opened;
    });
}

int update(const Form& form, std::uint8_t* container, View password) {
    return run([&] {
        // Token and data are read from the copy and lead into it, so it is the copy that renewSeed
        // changes. Its size has to stay the same, as it goes back into the caller's buffer.
        Bytes copy = copyOf(container);
        const Token token = readToken(form, copy);
        const Vault vault(token, password);
        const AuthenticatedData data = readAuthenticatedData(form, copy);
        // Has to come before the seed is renewed: with a wrong password the new seed would
        // otherwise be sealed under a key that doesn't fit the container.
        vault.verify(data);
        renewSeed(vault, seedOf(token), data, Generator());
        std::ranges::copy(copy, container);
    });
}

}  // namespace

uint32_t pkcs15_create_conteiner(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                 const void* password, uint8_t password_length, uint16_t usage) {
    return create(gost2001,
                  {view(key, 32), view(seed, seed_length), view(password, password_length)}, usage,
                  out);
}

uint32_t pkcs15_create_conteiner_2012(uint8_t* out, const TSecretKey* key, const uint8_t* seed,
                                      const void* password, uint8_t password_length, uint16_t usage,
                                      uint8_t key_type) {
    // The type decides how many bytes are read from `key`, 32 or 64, so an unknown one is turned
    // down first.
    if (key_type != SEC_KEY_256 && key_type != SEC_KEY_512) return 0;
    const View secret = view(key, key_type == SEC_KEY_256 ? 32 : 64);
    return create(short_salt_2012,
                  {secret, view(seed, seed_length), view(password, password_length)}, usage, out);
}

// The key is zeroed first, so a failure doesn't leave an old one behind that could pass for the
// result.
int pkcs15_get_key(const uint8_t* container, type_u256* key, const void* password,
                   uint8_t password_length) {
    *key = {};
    return open(gost2001, container, keyOf, view(password, password_length), key->bytes);
}

int pkcs15_get_key_2012(const uint8_t* container, TSecretKey* key, const void* password,
                        uint8_t password_length) {
    gost_key_type type;
    return pkcs15_get_key_2012_key_type(container, key, password, password_length, &type);
}

int pkcs15_get_key_2012_key_type(const uint8_t* container, TSecretKey* key, const void* password,
                                 uint8_t password_length, gost_key_type* type) {
    *key = {};
    *type = {};
    std::size_t length = 0;
    const int status = open(short_salt_2012, container, keyOf, view(password, password_length),
                            key->bytes, &length);
    // A length of 0 means that nothing was opened, and the type keeps its zero value. 64 bytes
    // make SEC_KEY_512, any other length SEC_KEY_256.
    if (length) *type = length == 64 ? SEC_KEY_512 : SEC_KEY_256;
    return status;
}

// `seed` needs room for 40 bytes and, unlike the keys above, isn't cleared beforehand.
int pkcs15_get_rnd(const uint8_t* container, uint8_t* seed, const void* password,
                   uint8_t password_length) {
    return open(gost2001, container, seedOf, view(password, password_length), seed);
}

int pkcs15_get_rnd_2012(const uint8_t* container, uint8_t* seed, const void* password,
                        uint8_t password_length) {
    return open(short_salt_2012, container, seedOf, view(password, password_length), seed);
}

int pkcs15_get_version(const uint8_t* container) {
    return versionOf(container);
}

int pkcs15_update(uint8_t* container, const void* password, uint8_t password_length) {
    return update(gost2001, container, view(password, password_length));
}

int pkcs15_update_2012(uint8_t* container, const void* password, uint8_t password_length) {
    return update(short_salt_2012, container, view(password, password_length));
}

uint32_t pkcs15_content_create(const void* data, uint32_t length, const type_u256* kek, uint32_t,
                               uint8_t* out) {
    return lengthOf(
        [&] { return sealContent(gost2001, view(data, length), kek->bytes, out, Generator()); });
}

uint32_t pkcs15_content_create_2012(const void* data, uint32_t length, const type_u256* kek,
                                    uint32_t, uint8_t* out) {
    // gost2012 itself serves here: the caller brings a key already derived, and the derivation is
    // all that short_salt_2012 changes.
    return lengthOf(
        [&] { return sealContent(gost2012, view(data, length), kek->bytes, out, Generator()); });
}

uint32_t CMS_AuthenticatedData_pkcs15_create(const uint8_t* content, uint32_t length,
                                             const type_u256* kek, uint32_t, uint8_t* out) {
    return lengthOf([&] {
        return authenticate(gost2001, view(content, length), kek->bytes, out, Generator());
    });
}

uint32_t CMS_AuthenticatedData_pkcs15_create_2012(const uint8_t* content, uint32_t length,
                                                  const type_u256* kek, uint32_t, uint8_t* out) {
    return lengthOf([&] {
        return authenticate(gost2012, view(content, length), kek->bytes, out, Generator());
    });
}

uint8_t* pkcs15_get_pkcs15content(const uint8_t* container) {
    return valueOr<uint8_t*>(nullptr,
                             [&] { return openToken(elementAt(container)).next().whole.data(); });
}

pkcs15_kek_t pkcs15_get_pkcs15_KEK(const uint8_t* element) {
    return valueOr(pkcs15_kek_t{}, [&] {
        Reader management = Reader(elementAt(element)).enter(der::context(0)).enter(der::Sequence);
        management.take(der::OctetString);  // the key's identifier
        Reader algorithm = management.enter(der::context(0)).enter(der::Sequence);
        algorithm.take(der::ObjectIdentifier);
        Reader parameters = algorithm.enter(der::Sequence);
        const auto salt = parameters.take(der::OctetString).whole,
                   count = parameters.take(der::Integer).content;
        // One or two bytes fit the 16-bit result: 07 D0 gives 7 << 8 | 208, which is 2000. A
        // longer count is refused, and then the salt isn't answered either.
        if (count.empty() || count.size() > 2) throw der::Malformed();
        return pkcs15_kek_t{
            salt.data(),
            static_cast<uint16_t>(count.size() == 1 ? count[0] : count[0] << 8 | count[1])};
    });
}

pkcs15_cek_t pkcs15_get_pkcs15_CEK(const uint8_t* element) {
    pkcs15_cek_t out{};
    // The fields are filled in on the way, so an element that breaks off midway leaves those
    // already found set and the rest null. The 0 is there only because valueOr wants a value.
    valueOr(0, [&] {
        Reader recipient = Reader(elementAt(element)).enter(der::Set).enter(der::context(2));
        recipient.version(4);
        // This is the content alone, while the three pointers below lead to whole elements with
        // tag and length.
        out.key_id = recipient.enter(der::Sequence).take(der::OctetString).content.data();
        Reader algorithm = recipient.enter(der::Sequence);
        algorithm.take(der::ObjectIdentifier);
        Reader parameters = algorithm.enter(der::Sequence);
        parameters.take(der::ObjectIdentifier);
        out.ukm = parameters.take(der::OctetString).whole.data();
        // The OCTET STRING holds a SEQUENCE of its own, with the wrapped key first and the MAC
        // second.
        Reader wrapped = recipient.enter(der::OctetString).enter(der::Sequence);
        out.key = wrapped.take(der::OctetString).whole.data();
        out.mac = wrapped.take(der::OctetString).whole.data();
        return 0;
    });
    return out;
}

pkcs15_data_t pkcs15_get_pkcs15_data(const uint8_t* element) {
    pkcs15_data_t out{};
    valueOr(0, [&] {
        Reader info = Reader(elementAt(element)).enter(der::Sequence);
        info.take(der::ObjectIdentifier);
        Reader algorithm = info.enter(der::Sequence);
        algorithm.take(der::ObjectIdentifier);
        out.iv = algorithm.enter(der::Sequence).take(der::OctetString).whole.data();
        // Takes the next element whatever its tag, and points at its header, not at the first
        // encrypted byte.
        out.ciphertext = info.next().whole.data();
        return 0;
    });
    return out;
}
