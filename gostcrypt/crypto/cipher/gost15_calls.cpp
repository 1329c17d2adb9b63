// Whole messages in one call, on contexts of their own.
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/cipher/gost15_context.h"

using twc::gost15::ScopedContext;

namespace {

twcStatus_t run(decltype(twcGost15EncryptSimple)* crypt, const void* in, uint64_t length,
                const genkey_t* key, const void* iv, uint64_t iv_length, uint32_t mode,
                uint32_t block_length, uint64_t section_size, void* out) {
    ScopedContext context(block_length);
    if (const auto status = context.start(mode, section_size, 0)) return status;
    if (const auto status = twcGost15SetStateSimple(context, iv, iv_length)) return status;
    return crypt(context, key, in, out, length);
}

}  // namespace

twcStatus_t twc::gost15_encrypt_message(const void* in, uint64_t length, const genkey_t* key,
                                        const void* iv, uint64_t iv_length, uint32_t mode,
                                        uint32_t block_length, uint64_t section_size, void* out) {
    return run(twcGost15EncryptSimple, in, length, key, iv, iv_length, mode, block_length,
               section_size, out);
}

twcStatus_t twc::gost15_decrypt_message(const void* in, uint64_t length, const genkey_t* key,
                                        const void* iv, uint64_t iv_length, uint32_t mode,
                                        uint32_t block_length, uint64_t section_size, void* out) {
    return run(twcGost15DecryptSimple, in, length, key, iv, iv_length, mode, block_length,
               section_size, out);
}

twcStatus_t twc::gost15_mac_message(const binstr_t* data, const genkey_t* key, uint32_t mode,
                                    void* out, uint32_t block_length, uint64_t section_size,
                                    uint64_t master_section_size) {
    ScopedContext context(block_length);
    if (const auto status = context.start(mode, section_size, master_section_size)) return status;
    if (data->length)
        if (const auto status = twcGost15MACSimple(context, key, data->data, data->length))
            return status;
    return twcGost15MACGetValue(context, key, out);
}
