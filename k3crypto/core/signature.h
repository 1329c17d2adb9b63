// Signatures and key agreement on the curve GOST R 34.10-2001 CryptoPro-A. Private keys have 32
// bytes; public keys and signatures 64.
#pragma once

#include "k3crypto/core/crypto.h"
#include "k3crypto/types.h"

namespace Crypto {

class Sig_Context {
public:
    /// Signs the first 32 bytes of the digest. The random generator must be ready.
    bool sign(const unsigned char* private_key, const std::shared_ptr<Hash_Context>& hash,
              unsigned char* signature) const;
    /// 0: valid.
    int check(const unsigned char* public_key, const std::shared_ptr<Hash_Context>& hash,
              const unsigned char* signature) const;
    /// VKO with 8 bytes of UKM; null when the keys do not serve.
    std::shared_ptr<Key> make_key(const unsigned char* public_key, const unsigned char* private_key,
                                  const unsigned char* ukm) const;
    /// The public key that belongs to a private one.
    bool generate_key_pair(unsigned char* public_key, const unsigned char* private_key) const;
    /// Decides the hash of make_key.
    void setProtoVer(K3Proto::ProtoVersion version) { version_ = version; }

private:
    K3Proto::ProtoVersion version_ = K3Proto::ProtoVersion::Gost2012;
};

inline std::shared_ptr<Sig_Context> create_sig_context() {
    return std::make_shared<Sig_Context>();
}

}  // namespace Crypto

namespace K3CRYPTO {

/// A GOST R 34.10 signature over the data's GOST R 34.11-94 hash, in hexadecimal as
/// bytesFromHexString reads it. Without a key, that of updates.
bool check_signature(const std::vector<char>& data, const std::string& signature_hex,
                     const unsigned char* public_key);
bool check_signature(const std::vector<char>& data, const std::string& signature_hex);

}  // namespace K3CRYPTO
