// Whole messages in one call, on contexts of their own.
#include "gostcrypt/crypto/calls.h"

namespace {

/// Lives as long as a call.
class Context {
public:
    explicit Context(uint32_t block_length) { context.block_length = block_length; }
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;
    ~Context() { twcpGost15FreeIVStorage(&context); }

    twcStatus_t start(uint32_t mode, uint64_t section_size, uint64_t master_section_size) {
        if (const auto status = twcGost15CtxInit(&context, TWC_GOST15)) return status;
        if (const auto status = twcGost15SetMode(&context, mode, 0)) return status;
        if (mode != TWC_MODE_CTR_ACPKM && mode != TWC_MODE_OMAC_ACPKM) return TWC_STATUS_OK;
        return twcGost15SetParametersACPKM(&context, section_size, master_section_size);
    }
    operator twcGost15Ctx_t*() { return &context; }

private:
    twcGost15Ctx_t context{};
};

twcStatus_t run(decltype(twcGost15EncryptSimple)* crypt, const void* in, uint64_t length,
                const genkey_t* key, const void* iv, uint64_t iv_length, uint32_t mode,
                uint32_t block_length, uint64_t section_size, void* out) {
    Context context(block_length);
    if (const auto status = context.start(mode, section_size, 0)) return status;
    if (const auto status = twcGost15SetStateSimple(context, iv, iv_length)) return status;
    return crypt(context, key, in, out, length);
}

}  // namespace

twcStatus_t twc::gost15_encrypt_example(const void* in, uint64_t length, const genkey_t* key,
                                        const void* iv, uint64_t iv_length, uint32_t mode,
                                        uint32_t block_length, uint64_t section_size, void* out) {
    return run(twcGost15EncryptSimple, in, length, key, iv, iv_length, mode, block_length,
               section_size, out);
}

twcStatus_t twc::gost15_decrypt_example(const void* in, uint64_t length, const genkey_t* key,
                                        const void* iv, uint64_t iv_length, uint32_t mode,
                                        uint32_t block_length, uint64_t section_size, void* out) {
    return run(twcGost15DecryptSimple, in, length, key, iv, iv_length, mode, block_length,
               section_size, out);
}

twcStatus_t twc::gost15_mac_entire_example(const binstr_t* data, const genkey_t* key, uint32_t mode,
                                           void* out, uint32_t block_length, uint64_t section_size,
                                           uint64_t master_section_size) {
    Context context(block_length);
    if (const auto status = context.start(mode, section_size, master_section_size)) return status;
    if (data->length)
        if (const auto status = twcGost15MACSimple(context, key, data->data, data->length))
            return status;
    return twcGost15MACGetValue(context, key, out);
}
