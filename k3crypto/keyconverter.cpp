#include "k3crypto/keyconverter.h"

#include <algorithm>

#include "common/require.h"
#include "gostcontexts/passwordseal.h"
#include "k3crypto/core/crypto.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"

namespace {
constexpr std::size_t fileSize = 312, tagSize = 64;
}

KavrelKeyConteynerConvertImpl::KavrelKeyConteynerConvertImpl(std::string_view container,
                                                             std::string_view password,
                                                             std::string_view seed)
    : container_(container), password_(password), seed_(seed) {}

bool KavrelKeyConteynerConvertImpl::Validate() const {
    if (container_.size() < fileSize) {
        Log::err("KavrelKeyConteynerConvertImpl::Validate: error key size");
        return false;
    }
    if (!std::ranges::equal(K3Proto::System::sharedKeys().magic,
                            std::span(container_.data(), tagSize))) {
        Log::err("KavrelKeyConteynerConvertImpl::Validate: error magic");
        return false;
    }
    return true;
}

void KavrelKeyConteynerConvertImpl::DecryptPU() {
    KVR_REQUIRE(container_.size() >= fileSize);
    constexpr unsigned char iv[8] = {};
    const auto key = Crypto::load_key(K3Proto::System::sharedKeys().internal_key.data());
    key->set_sbox(Crypto::StandartSbox::CryptoProA);
    SecContainer plain;
    plain.init(fileSize);
    Crypto::create_cfb_context(key, iv)->decrypt(container_.data() + tagSize,
                                                 plain.data() + tagSize, fileSize - tagSize);
    container_ = std::move(plain);
}

bool KavrelKeyConteynerConvertImpl::convert() {
    if (!Validate()) {
        Log::err("KavrelKeyConteynerConvertImpl::conver: Validate err");
        error_ = Error::WrongContainer;
        return false;
    }
    DecryptPU();
    if (load()) return true;
    Log::err("KavrelKeyConteynerConvertImpl::conver: Load err");
    return false;
}

bool KavrelKeyConteynerConvertImpl::load() {
    // The start of the derivation, the key and its MAC.
    const std::span<const unsigned char, 48> sealed(container_.data() + tagSize, 48);
    const kvr::gost::PasswordSeal seal({password_.data(), password_.size()}, sealed.first<8>(),
                                       K3Proto::System::sharedKeys().new_key.data());
    FixedSecContainer<32> plain;
    error_ = Error::WrongPassword;
    if (!seal.open(sealed.subspan<8>(), {plain.data(), plain.size()})) return false;

    error_ = Error::RecordFailed;
    KeyFactory::PrivateKey key;
    KeyFactory::Seed seed;
    StoredPrivateKey record;
    if (seed_.size() != seed.size()) return false;
    key.assign(plain);
    seed.assign(seed_);
    if (!KeyFactory::encryptKey(key, seed, &record, password_)) return false;
    result_.assign(reinterpret_cast<const char*>(&record), sizeof record);
    return true;
}
