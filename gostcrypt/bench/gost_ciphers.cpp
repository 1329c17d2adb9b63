/*
 * Measures GOST 28147-89, Magma and Kuznyechik against the GOST engine of OpenSSL and libgcrypt.
 * Each factory does its setup once and returns a call that handles one message; the lambda at the
 * end combines these calls into table rows for each size. Calls own their buffer, which starts as
 * zeros. The peers' keys are prepared during setup, while the contexts of this library get
 * `secret` with every message.
 */
#include <gcrypt.h>
#include <openssl/evp.h>
#include <openssl/objects.h>

#include <memory>

#include "gostcrypt/crypto/cipher/gost89.h"
#include "gostcrypt/crypto/cipher/macs.h"
#include "testbed/peers/peers.h"

namespace {

using namespace twc;
using bench::must;
using bench::Row;
using Call = std::function<void()>;
using Buffer = std::vector<std::uint8_t>;

constexpr std::uint8_t key[32] = {0x1d, 0xde, 0x80, 0xd7, 0xc8, 0x1d, 0xec, 0xb2, 0xc4, 0xef, 0x79,
                                  0x13, 0x57, 0xf4, 0x25, 0x8b, 0xce, 0x4d, 0x4e, 0x05, 0x16, 0x7b,
                                  0x0e, 0xdb, 0x86, 0x3a, 0xbe, 0xb2, 0x37, 0x21, 0x4c, 0x8a};
// A block of 8 bytes takes the first half, a block of 16 takes all; the bytes not listed are
// zeros.
constexpr std::uint8_t iv[16] = {0x4e, 0x33, 0x31, 0x61, 0x7a, 0xd8, 0x36, 0xf4};

// Hands a C object to a shared pointer with its own release function. Sharing is needed because
// std::function copies its callable: the copies then use one context, which is released with the
// last of them.
template <class Object>
std::shared_ptr<Object> owned(Object* object, void (*release)(Object*)) {
    must(object);
    return {object, release};
}

// A call is a message under a key that the peer has prepared before.

Call engineCipher(const char* name, std::size_t size, bool encrypt) {
    ENGINE* const engine = bench::gostEngine();
    const auto context = owned(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    must(EVP_CipherInit_ex(context.get(), ENGINE_get_cipher(engine, OBJ_sn2nid(name)), engine, key,
                           iv, encrypt));
    // Without padding the output is as long as the input, so the buffer can be encrypted in place
    // and no final call is needed.
    EVP_CIPHER_CTX_set_padding(context.get(), 0);
    return [context, data = Buffer(size)]() mutable {
        int length;
        // Null cipher and key and the direction -1 keep what was set before; only the start value
        // is set back, so that the key is not prepared again.
        must(EVP_CipherInit_ex(context.get(), nullptr, nullptr, nullptr, iv, -1) &&
             EVP_CipherUpdate(context.get(), data.data(), &length, data.data(),
                              static_cast<int>(data.size())));
    };
}

Call engineMac(const char* name, std::size_t size) {
    ENGINE* const engine = bench::gostEngine();
    const auto secret =
        owned(EVP_PKEY_new_mac_key(OBJ_sn2nid(name), engine, key, sizeof key), EVP_PKEY_free);
    const auto start = owned(EVP_MD_CTX_new(), EVP_MD_CTX_free),
               message = owned(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    must(EVP_DigestSignInit(start.get(), nullptr, ENGINE_get_digest(engine, OBJ_sn2nid(name)),
                            engine, secret.get()));
    // `start` holds the keyed state and stays untouched. Each message works on a copy, which
    // spares the key setup.
    return [secret, start, message, data = Buffer(size)] {
        std::uint8_t value[16];
        std::size_t length = sizeof value;
        must(EVP_MD_CTX_copy_ex(message.get(), start.get()) &&
             EVP_DigestSignUpdate(message.get(), data.data(), data.size()) &&
             EVP_DigestSignFinal(message.get(), value, &length));
    };
}

Call gcryptCipher(int mode, std::size_t size, bool encrypt) {
    gcry_cipher_hd_t handle;
    must(!gcry_cipher_open(&handle, GCRY_CIPHER_GOST28147, mode, 0) &&
         !gcry_cipher_setkey(handle, key, sizeof key));
    return [cipher = owned(handle, gcry_cipher_close), encrypt, data = Buffer(size)]() mutable {
        const auto crypt = encrypt ? gcry_cipher_encrypt : gcry_cipher_decrypt;
        // The null input with length 0 makes libgcrypt work in place. The start value is set for
        // each message, as encryption moves it on.
        must(!gcry_cipher_setiv(cipher.get(), iv, 8) &&
             !crypt(cipher.get(), data.data(), data.size(), nullptr, 0));
    };
}

Call gcryptMac(std::size_t size) {
    gcry_mac_hd_t handle;
    must(!gcry_mac_open(&handle, GCRY_MAC_GOST28147_IMIT, 0, nullptr) &&
         !gcry_mac_setkey(handle, key, sizeof key));
    return [mac = owned(handle, gcry_mac_close), data = Buffer(size)] {
        std::uint8_t value[4];
        std::size_t length = sizeof value;
        // Resetting drops the last message but keeps the key.
        must(!gcry_mac_reset(mac.get()) && !gcry_mac_write(mac.get(), data.data(), data.size()) &&
             !gcry_mac_read(mac.get(), value, &length));
    };
}

// This library takes the key with every call, and prepares it anew.
const genkey_t secret{{sizeof key, const_cast<std::uint8_t*>(key)}, {}, {}, TWC_MASK_NONE};

// The context is captured by value, so rows do not share state. In MAC mode `encrypt` has no
// effect.
Call ownGost89(std::uint32_t mode, std::size_t size, bool encrypt) {
    twcGost89Ctx_t context;
    must(!twcGost89CtxInit(&context, 1, TWC_SBOX_CRYPTOPRO_A) &&
         !twcGost89SetMode(&context, mode, 0));
    if (mode == TWC_MODE_MAC)
        return [context, data = Buffer(size)]() mutable {
            std::uint8_t value[8];
            must(!twcGost89SetMode(&context, TWC_MODE_MAC, 0) &&
                 !twcGost89MACSimple(&context, &secret, data.data(), data.size()) &&
                 !twcGost89MACGetValue(&context, value));
        };
    return [context, encrypt, data = Buffer(size)]() mutable {
        const auto crypt = encrypt ? twcGost89EncryptSimple : twcGost89DecryptSimple;
        must(!twcGost89SetStateSimple(&context, iv) &&
             !crypt(&context, &secret, data.data(), data.data(), data.size()));
    };
}

// Like ownGost89(), for blocks of 8 bytes (Magma) or 16 (Kuznyechik). The library allocates this
// context, so the call holds it through a shared pointer that frees it with twcGost15CtxFree().
Call ownGost15(std::uint32_t block_length, std::uint32_t mode, std::size_t size, bool encrypt) {
    twcGost15Ctx_t* context;
    must(!twcGost15CtxAllocInitialized(&context, TWC_GOST15, block_length) &&
         !twcGost15SetMode(context, mode, 0));
    const auto shared = owned(context, twcGost15CtxFree);
    if (mode == TWC_MODE_MAC)
        return [shared, data = Buffer(size)] {
            std::uint8_t value[16];
            must(!twcGost15MACSimple(shared.get(), &secret, data.data(), data.size()) &&
                 !twcGost15MACGetValue(shared.get(), &secret, value));
        };
    return [shared, encrypt, data = Buffer(size)]() mutable {
        const auto crypt = encrypt ? twcGost15EncryptSimple : twcGost15DecryptSimple;
        must(!twcGost15SetStateSimple(shared.get(), iv, shared->block_length) &&
             !crypt(shared.get(), &secret, data.data(), data.data(), data.size()));
    };
}

// Number of messages that makeMacs() gets at once; the peer has to do as many one after another to
// be comparable.
constexpr std::size_t sideBySide = 16;

Call ownMacs(std::uint32_t block_length, std::size_t size) {
    return [block_length, data = Buffer(size)] {
        // All 16 views show one buffer: the MACs belong to separate messages but read the same
        // memory. Making the list is part of the measured time.
        const std::vector<std::span<const std::uint8_t>> messages(sideBySide, data);
        std::array<MacValue, sideBySide> macs;
        makeMacs(block_length, key, messages, macs.data());
    };
}

Call repeated(std::size_t times, Call call) {
    return [times, call] {
        for (std::size_t i = 0; i < times; ++i) call();
    };
}

/// What the gateways' frames need: both at once, under one key.
Call frame(std::size_t size) {
    Gost89 cipher;
    // The key is prepared once here, outside the measured call, as it is for the peers.
    cipher.setKey(*gost89::preparedSbox(TWC_SBOX_CRYPTOPRO_A), key, false);
    return [cipher, data = Buffer(size)]() mutable {
        // `state` holds the block to encrypt next, first the start value and then the last
        // ciphertext; `mac` starts at zero.
        gost89::Halves state = gost89::load(iv), mac{};
        // The loop ends on equality, so the size must be a multiple of 8, and not 0, because the
        // MAC is stored in the first block.
        for (std::uint8_t* block = data.data(); block != data.data() + data.size(); block += 8) {
            const auto plain = gost89::load(block);
            mac = mac ^ plain;
            // One call encrypts both: `state` becomes the key stream for this block, and `mac`
            // goes through its rounds with the plain block already mixed in.
            gost89::encryptWithMac(*cipher.sbox, cipher.keys, state, mac);
            // Key stream and plain block give the ciphertext, which is stored and is also the
            // input for the next block, as CFB demands.
            state = state ^ plain;
            gost89::store(block, state);
        }
        gost89::store(data.data(), mac);
    };
}

Call inTurn(Call first, Call second) {
    return [first, second] { first(), second(); };
}

const bench::Rows rows([] {
    std::vector<Row> list;
    for (const std::size_t size : bench::sizes)
        list.push_back({"GOST 28147-89 frame: CFB and MAC", size, frame(size),
                        inTurn(engineCipher("gost89", size, true), engineMac("gost-mac", size)),
                        inTurn(gcryptCipher(GCRY_CIPHER_MODE_CFB, size, true), gcryptMac(size))});
    for (const bool encrypt : {true, false})
        for (const std::size_t size : bench::sizes)
            list.push_back(
                {encrypt ? "GOST 28147-89 CFB encryption" : "GOST 28147-89 CFB decryption", size,
                 ownGost89(TWC_MODE_CFB, size, encrypt), engineCipher("gost89", size, encrypt),
                 gcryptCipher(GCRY_CIPHER_MODE_CFB, size, encrypt)});
    for (const std::size_t size : bench::sizes)
        list.push_back({"GOST 28147-89 CTR",
                        size,
                        ownGost89(TWC_MODE_CTR, size, true),
                        engineCipher("gost89-cnt", size, true),
                        {}});
    for (const std::size_t size : bench::sizes)
        list.push_back({"GOST 28147-89 MAC", size, ownGost89(TWC_MODE_MAC, size, true),
                        engineMac("gost-mac", size), gcryptMac(size)});

    struct Mode {
        const char *name, *engine;
        std::uint32_t block_length, mode;
        bool encrypt = true;
    };
    for (const Mode& mode :
         {Mode{"Magma CTR", "magma-ctr", 8, TWC_MODE_CTR},
          Mode{"Magma MAC", "magma-mac", 8, TWC_MODE_MAC},
          Mode{"Kuznyechik CTR", "kuznyechik-ctr", 16, TWC_MODE_CTR},
          Mode{"Kuznyechik CFB encryption", "kuznyechik-cfb", 16, TWC_MODE_CFB},
          Mode{"Kuznyechik CFB decryption", "kuznyechik-cfb", 16, TWC_MODE_CFB, false},
          Mode{"Kuznyechik MAC", "kuznyechik-mac", 16, TWC_MODE_MAC}})
        for (const std::size_t size : bench::sizes)
            list.push_back({mode.name,
                            size,
                            ownGost15(mode.block_length, mode.mode, size, mode.encrypt),
                            mode.mode == TWC_MODE_MAC
                                ? engineMac(mode.engine, size)
                                : engineCipher(mode.engine, size, mode.encrypt),
                            {}});
    // The size shown counts all 16 messages, so that the speed is that of the whole batch:
    // messages of 1024 bytes make a row of 16384.
    for (const auto& [name, engine, block_length] :
         {std::tuple("16 Magma MACs side by side", "magma-mac", 8),
          std::tuple("16 Kuznyechik MACs side by side", "kuznyechik-mac", 16)})
        for (const std::size_t size : bench::sizes)
            list.push_back({name,
                            sideBySide * size,
                            ownMacs(block_length, size),
                            repeated(sideBySide, engineMac(engine, size)),
                            {}});
    return list;
});

}  // namespace
