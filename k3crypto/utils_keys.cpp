/*
 * Converts old key containers, checks signatures and decrypts data under a key given as hex text.
 * The first two hand the work to the converter and to K3CRYPTO; the decryption is done here, and
 * it checks key and data before it touches the output.
 */
#include "k3crypto/core/signature.h"
#include "k3crypto/keyconverter.h"
#include "k3crypto/log.h"
#include "k3crypto/utils.h"

void Utils::convertKeyConteiner(K3Proto::KeyContainer::Observer& observer,
                                const K3Proto::KeyContainer::Info& info) {
    KavrelKeyConteynerConvertImpl converter(info.container, info.password, info.seed);
    if (converter.convert())
        observer.onKeyContainerConvertSuccess(converter.result());
    else
        observer.onKeyContainerConvertError(converter.error());
}

bool Utils::checkSignature(const std::vector<char>& data, const std::string& signatureHex) {
    return K3CRYPTO::check_signature(data, signatureHex);
}

bool Utils::decryptTessilKey(const std::string& dataHex, const std::string& keyHex,
                             std::string& out) {
    std::vector<unsigned char> key, data;
    key.reserve(keyHex.size());  // growing would leave copies behind
    K3CRYPTO::bytesFromHexString(keyHex, key);
    // Both checks count: separators lengthen the text, so 93 characters may hold just 31 bytes.
    const bool complete = keyHex.size() >= 64 && key.size() >= Crypto::keysize;
    const auto loaded = complete ? Crypto::load_key(key.data()) : nullptr;
    // Wiped before the result is looked at, so the failing path leaves no key bytes in this buffer
    // either.
    kvr::wipe(key.data(), key.size());
    if (!loaded) {
        Log::err("decryptTessilKey: wrong keysize");
        return false;
    }
    // The S-box is part of the cipher: with another one than the encrypting side used, the output
    // would be garbage.
    loaded->set_sbox(Crypto::StandartSbox::Hash94);

    K3CRYPTO::bytesFromHexString(dataHex, data);
    // Empty data passes, as zero is a multiple of the block length.
    if (data.size() % Crypto::ECB_Context::blockLength) {
        Log::err("decryptTessilKey: wrong size of data");
        return false;
    }
    out.resize(data.size());
    Crypto::create_ecb_context(loaded)->decrypt(data.data(), out.data(), data.size());
    return true;
}
