#include "k3crypto/keyconverter.h"

#include "common/require.h"
#include "gostcontexts/clientkeyfile.h"
#include "gostcontexts/passwordseal.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"

using kvr::gost::clientKeyFileSize;
using kvr::gost::clientKeyFileTag;

KavrelKeyConteynerConvertImpl::KavrelKeyConteynerConvertImpl(std::string_view container,
                                                             std::string_view password,
                                                             std::string_view seed)
    : container_(container), password_(password), seed_(seed) {}

bool KavrelKeyConteynerConvertImpl::Validate() const {
    if (kvr::gost::isClientKeyFile({container_.data(), container_.size()},
                                   K3Proto::System::sharedKeys().magic))
        return true;
    Log::err("KavrelKeyConteynerConvertImpl::Validate: error %s",
             container_.size() < clientKeyFileSize ? "key size" : "magic");
    return false;
}

void KavrelKeyConteynerConvertImpl::DecryptPU() {
    KVR_REQUIRE(container_.size() >= clientKeyFileSize);
    constexpr std::size_t sealed = clientKeyFileSize - clientKeyFileTag;
    SecContainer plain(clientKeyFileSize);
    kvr::gost::decryptClientKeyFile(
        {container_.data(), container_.size()}, K3Proto::System::sharedKeys().internal_key.data(),
        std::span<unsigned char, sealed>(plain.data() + clientKeyFileTag, sealed));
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
    const std::span<const unsigned char, 48> sealed(container_.data() + clientKeyFileTag, 48);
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
