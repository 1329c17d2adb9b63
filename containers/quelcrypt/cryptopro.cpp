#include "quelcrypt/cryptopro.h"

#include <algorithm>

#include "common/keyfile.h"
#include "containers/shared/der.h"
#include "gostcontexts/calls.h"
#include "quelcrypt/arithmetic.h"
#include "quelcrypt/library.h"
#include "quelcrypt/signature.h"
#include "quelcrypt/x509.h"

using der::Bytes, der::Reader, der::View;
using kvr::gost::view;

namespace {

/// Thrown by what follows. The numbers are those that callers get.
enum class Failure {
    BadKey = 2,
    BadMasks = 3,
    KeyLengths = 4,
    MaskLengths = 5,
    AlteredMasks = 6,
    OtherCertificate = 7,
    OtherKey = 8,
    NoRandom = 9,
    NoStartText = 10,
    WrongPassword = 11,
};

using Span = std::span<std::uint8_t>;
using Mac = std::array<std::uint8_t, 4>;
using Key = kvr::Wiped<type_u256>;

Key keyFrom(View bytes) {
    Key key;
    std::ranges::copy(bytes, key.bytes);
    return key;
}

/// The modulus for masks, whatever curve the key is for: the order of CryptoPro A.
const type_u256 order =
    keyFrom(View(gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet.q).first(32));

Key product(const Key& a, View b) {
    const Key factor = keyFrom(b);
    Key out;
    GOST_34_10_2001_mul_mod_p_256_bit(&out, &a, &factor, &order);
    return out;
}

Key randomKey() {
    Key out;
    if (PRNG_get(&out)) throw Failure::NoRandom;
    return out;
}

/// Neither 0 nor a multiple of the order.
Key randomFactor() {
    Key factor;
    while (GOST_34_10_2001_comparison_256_bit_zero(&factor) == 1)
        factor = product(keyFrom(one_256_bit_ptr->bytes), randomKey().bytes);
    return factor;
}

kvr::gost::Cipher cipher(std::uint32_t mode, View key) {
    return {TWC_SBOX_CRYPTOPRO_A, mode, key};
}

Mac macOf(View data, View key) {
    Mac mac{};
    cipher(TWC_MODE_MAC, key).mac(data, mac.data());
    return mac;
}

/// The next octet string. Its length is for the caller to judge.
Span next(Reader& from, Failure bad_length, Failure bad_tag) {
    const auto element = der::valueOr(der::Element{}, [&] { return from.next(); });
    if (element.whole.empty()) throw bad_length;
    if (element.tag != der::OctetString) throw bad_tag;
    return element.content;
}

/// The record of masks.
struct Masks {
    explicit Masks(Span record) {
        if (record.empty() || record[0] != der::Sequence) throw Failure::BadMasks;
        Reader elements = Reader(record).enter(der::Sequence);
        for (Span* part : {&mask, &salt, &mac})
            *part = next(elements, Failure::MaskLengths, Failure::BadMasks);
        if (mask.size() != 32 || salt.size() < 12 || mac.size() != 4) throw Failure::BadMasks;
        if (!elements.atEnd()) throw Failure::MaskLengths;
        if (!std::ranges::equal(mac, macOf(salt, mask))) throw Failure::AlteredMasks;
    }

    /// Masks keys that were multiplied by the factor, and salts another password key.
    void renew(const Key& factor) const {
        std::ranges::copy(product(factor, mask).bytes, mask.begin());
        for (Span rest = salt; !rest.empty();) {
            const std::size_t count = std::min<std::size_t>(rest.size(), 32);
            std::copy_n(randomKey().bytes, count, rest.begin());
            rest = rest.subspan(count);
        }
        std::ranges::copy(macOf(salt, mask), mac.begin());
    }

    Span mask, salt;
    Span mac;  // of the salt, under the mask
};

struct StoredKey {
    Span key;
    Span mac;  // may be empty: then nothing tells a wrong password
};

/// The record of keys: one or two.
std::vector<StoredKey> storedKeys(Span record) {
    const auto take = [](Reader& from) { return next(from, Failure::KeyLengths, Failure::BadKey); };
    Reader elements(record);
    if (!record.empty() && record[0] == der::Sequence) elements = elements.enter(der::Sequence);
    std::vector<StoredKey> keys;
    do {
        if (keys.size() == 2) throw Failure::KeyLengths;
        StoredKey stored{take(elements), {}};
        if (stored.key.size() != 32) throw Failure::BadKey;
        if (Reader ahead = elements; !ahead.atEnd() && take(ahead).size() == 4)
            stored.mac = take(elements);
        keys.push_back(stored);
    } while (!elements.atEnd());
    return keys;
}

Key hash(std::initializer_list<View> parts) {
    kvr::Wiped<twcGostHash94Ctx_t> context;
    twcGostHash94Init(&context, 0, nullptr);
    for (const View part : parts) twcGostHash94Update(&context, part.data(), part.size());
    Key digest;
    twcGostHash94Finalize(&context, digest.bytes);
    return digest;
}

/// The key that the others are encrypted under.
Key passwordKey(View password, View salt) {
    kvr::Wiped<std::array<std::uint8_t, 4 * 255>> wide;  // each byte as a number of 32 bits
    for (std::size_t i = 0; i < password.size(); ++i) wide[4 * i] = password[i];
    const View secret = View(wide).first(4 * password.size());

    const auto text = kvr::keyfile::text("provider_container_text", 32);
    Key state = keyFrom(view(text.data(), text.size()));
    const auto padded = [&](std::uint8_t pad) {
        Key out = state;
        for (auto& byte : out.bytes) byte ^= pad;
        return out;
    };
    const Key start = hash({salt, secret});
    for (int round = password.empty() ? 2 : 2000; round > 0; --round)
        state = hash({padded(0x36).bytes, start.bytes, padded(0x5C).bytes, start.bytes});
    return hash({hash({padded(0x36).bytes, salt, padded(0x5C).bytes, secret}).bytes});
}

Key decrypted(const StoredKey& stored, const Key& password_key) {
    Key key;
    cipher(TWC_MODE_ECB, password_key.bytes).decrypt(stored.key, key.bytes);
    if (!stored.mac.empty() &&
        !std::ranges::equal(stored.mac, macOf(key.bytes, password_key.bytes)))
        throw Failure::WrongPassword;
    return key;
}

Key unmasked(const Key& key, View mask) {
    Key inverse = keyFrom(mask);
    GOST_34_10_2001_div_mod_p_256_bit(&inverse, nullptr, &order);
    return product(inverse, key.bytes);
}

/// Runs an operation and answers the code of its failure, or 0.
int run(auto&& operation) {
    try {
        operation();
        return 0;
    } catch (const Failure failure) {
        return static_cast<int>(failure);
    } catch (const kvr::keyfile::Error&) {
        return static_cast<int>(Failure::NoStartText);
    }
}

void copySeed(const Masks& masks, std::uint8_t* seed) {
    std::ranges::copy(masks.salt.first(8), std::ranges::copy(masks.mask, seed).out);
}

}  // namespace

int CryptoPro_conteiner_get(const uint8_t* primary, const uint8_t* masks_record,
                            const uint8_t* certificate, uint8_t* seed, type_u256* key,
                            const void* password, uint8_t password_length) {
    return run([&] {
        const uint8_t curve = x_509_get_open_key_parametrs_ds(certificate);
        const uint8_t* public_key = x_509_get_open_key(certificate);
        if (curve == 255 || !public_key) throw Failure::OtherCertificate;
        const Masks masks(der::elementAt(masks_record));
        const auto stored_keys = storedKeys(der::elementAt(primary));
        const Key password_key = passwordKey(view(password, password_length), masks.salt);
        for (const StoredKey& stored : stored_keys) {
            const Key found = unmasked(decrypted(stored, password_key), masks.mask);
            type_u512 belonging{};
            GOST_34_10_2001_gen_open_key(&found, &belonging, curve);
            if (!std::ranges::equal(belonging.bytes, view(public_key, sizeof belonging))) continue;
            *key = found;
            return copySeed(masks, seed);
        }
        throw Failure::OtherKey;
    });
}

int CryptoPro_conteiner_get_no_pass_chek(const uint8_t* primary, const uint8_t* masks_record,
                                         uint8_t* seed, type_u256* key, type_u256* second_key,
                                         const void* password, uint8_t password_length) {
    if (second_key) *second_key = {};
    return run([&] {
        const Masks masks(der::elementAt(masks_record));
        const auto stored_keys = storedKeys(der::elementAt(primary));
        const Key password_key = passwordKey(view(password, password_length), masks.salt);
        std::array<Key, 2> found;
        for (std::size_t i = 0; i < stored_keys.size(); ++i)
            found[i] = unmasked(decrypted(stored_keys[i], password_key), masks.mask);
        *key = found[0];
        if (second_key) *second_key = found[1];
        copySeed(masks, seed);
    });
}

uint8_t* CryptoPro_conteiner_get_certificate(const uint8_t* header) {
    constexpr uint8_t certificate = 0x85;
    return der::valueOr<uint8_t*>(nullptr, [&] {
        Reader elements = Reader(der::elementAt(header)).enter(der::Sequence).enter(der::Sequence);
        while (true)
            if (const der::Element element = elements.next(); element.tag == certificate)
                return element.content.data();
    });
}

int CryptoPro_conteiner_update(uint8_t* primary, uint8_t* masks_record, const void* password,
                               uint8_t password_length) {
    return run([&] {
        const Span primary_bytes = der::elementAt(primary),
                   masks_bytes = der::elementAt(masks_record);
        Bytes new_primary(primary_bytes.begin(), primary_bytes.end()),
            new_masks(masks_bytes.begin(), masks_bytes.end());
        const Masks masks(new_masks);
        const auto stored_keys = storedKeys(new_primary);
        const View secret = view(password, password_length);

        const Key old_password_key = passwordKey(secret, masks.salt);
        std::vector<Key> keys;
        for (const StoredKey& stored : stored_keys)
            keys.push_back(decrypted(stored, old_password_key));

        const Key factor = randomFactor();
        masks.renew(factor);
        const Key password_key = passwordKey(secret, masks.salt);
        for (std::size_t i = 0; i < keys.size(); ++i) {
            const Key masked = product(factor, keys[i].bytes);
            if (!stored_keys[i].mac.empty())
                std::ranges::copy(macOf(masked.bytes, password_key.bytes),
                                  stored_keys[i].mac.begin());
            cipher(TWC_MODE_ECB, password_key.bytes)
                .encrypt(masked.bytes, stored_keys[i].key.data());
        }
        std::ranges::copy(new_primary, primary);
        std::ranges::copy(new_masks, masks_record);
    });
}
