/*
 * Keeps GOST 28147-89 keys, masked or plain, and runs the cipher modes and the MAC with them. A
 * context shares ownership of its key and reads the key's substitution table once, when it is
 * built, so set_sbox() must come before that. The library's context carries the chaining state
 * from call to call, and changing the key leaves the table as it was.
 */
#include "gostcontexts/key.h"

#include <array>
#include <new>
#include <utility>

#include "common/require.h"

namespace kvr::gost {
namespace {

using Bytes = Wiped<std::array<std::uint8_t, Key::size>>;

/// libtwcrypt's view of bytes that it only reads.
binstr_t view(const void* bytes) {
    // The library's structure has no const pointer. dump_masked() uses this for its output as
    // well, and that memory is written.
    return {Key::size, static_cast<std::uint8_t*>(const_cast<void*>(bytes))};
}

}  // namespace

twcSbox_t sboxId(Sbox sbox) {
    // Also keeps the index below within the three entries.
    KVR_REQUIRE(sbox < Sbox::None, "no substitution table chosen");
    constexpr twcSbox_t ids[] = {TWC_SBOX_GOSTR3411_94_CRYPTOPRO, TWC_SBOX_GOST28147_TEST,
                                 TWC_SBOX_CRYPTOPRO_A};
    return ids[static_cast<std::uint32_t>(sbox)];
}

Key::Key(const void* bytes, const void* mask, int masking) {
    // Checked before anything is allocated: the destructor does not run if this constructor fails.
    KVR_REQUIRE(masking >= TWC_MASK_NONE && masking <= TWC_MASK_ADD);
    if (genkey_alloc(&key_, size, static_cast<std::uint32_t>(masking))) throw std::bad_alloc();
    const binstr_t value = view(bytes), masked = view(mask);
    genkey_load(&key_, &value, &masked);
}

Key::~Key() {
    genkey_free(&key_);
}

void Key::dump_masked(void* key, void* mask) const {
    if (key) {
        binstr_t out = view(key);
        genkey_mask_to(&key_, &out);
    }
    // For a key without a mask the caller's buffer stays as it was.
    if (mask && key_.mask.data) std::memcpy(mask, key_.mask.data, size);
}

void Key::dump_unmasked(void* out) const {
    // For a masked key this is still the masked value, in spite of the method's name.
    std::memcpy(out, key_.key.data, size);
}

BlockCipher::BlockCipher(std::shared_ptr<const Key> key, std::uint32_t mode)
    : key_(std::move(key)) {
    // `key` has been moved from by now, so the table is read through `key_`.
    twcGost89CtxInit(&context_, 1, sboxId(key_->get_sbox()));
    twcGost89SetMode(&context_, mode, 0);
}

void BlockCipher::encrypt(const void* in, void* out, std::size_t length) {
    twcGost89EncryptSimple(&context_, &key_->get_twkey(), in, out, length);
}

void BlockCipher::decrypt(const void* in, void* out, std::size_t length) {
    twcGost89DecryptSimple(&context_, &key_->get_twkey(), in, out, length);
}

void BlockCipher::replaceKey(const Key& key) {
    Bytes plain, mask;
    key.dump_unmasked(plain.data());
    key_->dump_masked(nullptr, mask.data());
    // Joins the new key's bytes with the old key's mask and masking, so under a mask those bytes
    // count as a masked value. The table of this new object stays None, which does no harm, as
    // `context_` already has its own.
    key_ = std::make_shared<Key>(plain.data(), mask.data(), key_->get_masking_alg());
}

EcbContext::EcbContext(std::shared_ptr<const Key> key)
    : BlockCipher(std::move(key), TWC_MODE_ECB) {}

ChainedContext::ChainedContext(std::shared_ptr<const Key> key, std::uint32_t mode, const void* iv)
    : BlockCipher(std::move(key), mode) {
    twcGost89SetStateSimple(&context_, static_cast<const std::uint8_t*>(iv));
}

void ChainedContext::update_key_iv(const std::shared_ptr<const Key>& key, const void* iv,
                                   std::size_t length) {
    replaceKey(*key);
    // `length` counts only when there is an IV.
    if (!iv) return;
    KVR_REQUIRE(length >= blockLength, "iv_len");
    twcGost89SetStateSimple(&context_, static_cast<const std::uint8_t*>(iv));
}

MacContext::MacContext(std::shared_ptr<const Key> key)
    : BlockCipher(std::move(key), TWC_MODE_MAC) {}

void MacContext::imit(const void* data, std::size_t length) {
    // 16 bytes pass, 12 do not; the caller has to pad.
    KVR_REQUIRE(length % blockLength == 0);
    twcGost89MACSimple(&context_, &key_->get_twkey(), data, length);
}

std::uint32_t MacContext::result() {
    std::uint8_t mac[blockLength];
    result(mac);
    std::uint32_t first;
    // The bytes are taken in memory order: on a little-endian machine 01 02 03 04 becomes
    // 0x04030201.
    std::memcpy(&first, mac, sizeof first);
    return first;
}

void MacContext::result(void* out) {
    twcGost89MACGetValue(&context_, out);
}

}  // namespace kvr::gost
