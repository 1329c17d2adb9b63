// Private keys that belong to certificates.

#include <algorithm>
#include <memory>

#include "common/wipe.h"
#include "core/certs/certchain.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/config/config.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"
#include "k3crypto/auth/cert.h"
#include "k3crypto/keyfactory.h"
#include "k4proto/tls/cred_provider.h"

using namespace kvr;

namespace UserInterface {
namespace {

/// Whether the password opens a key for the older gateways.
bool openOlder(const KvrSecContainer& container, const std::string& password,
               KeyFactory::PrivateKey& key) {
    Wiped<StoredPrivateKey> stored;
    std::copy_n(container.data(), KeyStorage::olderKeySize,
                reinterpret_cast<unsigned char*>(&stored));
    return KeyFactory::decryptKeyOnly(stored, &key, SecContainer(std::string_view(password)));
}

/// 0 when the password opens a key for the newer gateways, and it is the certificate's. Tells the
/// log how old the password is.
int checkPkcs15(const KvrSecContainer& container, const std::string& password,
                const SecContainer& certificate, int keyIndex) {
    const auto bytes = toVector(container);
    std::vector<char> secret(password.begin(), password.end());
    int result = 0, days = 0;
    const auto error = crypto::checkPkeyPasswordNoMac(toVector(certificate), bytes, secret);
    const auto status = KeyStorage::getPasswdExpStatus(bytes, secret, days);
    if (error != crypto::cryptoError::NoError) {
        log::debug("Failed to check pkey: %d") % static_cast<int>(error);
        // Only a password that opens the container can tell how old it is.
        result = status == KeyStorage::KEY_PASS_UNDEFINED ? kvr::result::wrongKeyPassword
                                                          : kvr::result::keyOfAnotherCertificate;
    } else if (keyIndex >= 0) {
        KeyStorage::MsgKeyPasswdStatusToLog(status, days, keyIndex);
    }
    if (!secret.empty()) wipe(secret.data(), secret.size());
    return result;
}

/// A token would be locked by the PIN of another one. False: the profiles cannot be changed.
bool forgetSecrets(const std::string& user, int certificate) try {
    Config(Personals(user, "").CfgPath()).ForgetSecrets(certificate, _Account::secrets);
    return true;
} catch (const std::exception& error) {
    log::error("%s") % error.what();
    return false;
}

}  // namespace

int CertProcessor::checkKey(const KvrSecContainer& key, const std::string& password,
                            const SecContainer& certificate, int keyIndex) {
    if (certificate.empty()) {
        log::debug("cant get container");
        return kvr::result::certificateNotLoaded;
    }
    if (key.size() == KeyStorage::newerKeySize)
        return checkPkcs15(key, password, certificate, keyIndex);
    if (key.size() < KeyStorage::olderKeySize) return kvr::result::keyNotLoaded;
    KeyFactory::PrivateKey opened;
    if (!openOlder(key, password, opened)) return kvr::result::wrongKeyPassword;
    crypto::x509Cert parsed;
    if (!parsed.load(toVector(certificate))) return kvr::result::keyOfAnotherCertificate;
    return Cert(toContainer(parsed.getDer())).Check(opened.body()) == 0
               ? 0
               : kvr::result::keyOfAnotherCertificate;
}

int CertProcessor::chooseByKey(kvr::CertChain& bundle, const KvrSecContainer& key,
                               const std::string& password, int keyIndex) {
    for (const SecContainer& certificate : bundle.GetChainContainerList()) {
        const int result = checkKey(key, password, certificate, keyIndex);
        if (result == 0) bundle.Load(SecContainer(certificate));
        if (result != kvr::result::keyOfAnotherCertificate) return result;
    }
    return kvr::result::keyOfAnotherCertificate;
}

int CertProcessor::SaveKeyInfo(kvr::CertChain& chain, int index, bool isNew, const std::string& pin,
                               int keyStorageType, int keyIndex, const std::string& keyStoragePath,
                               const std::string& keyName, const std::string& password) {
    if (keyStorageType == -1 || storeType_ != CertStorage::UserCerts || keyName.empty())
        return index;
    if (chain.GetChainContainerList().empty()) return kvr::result::keyOfAnotherCertificate;
    KvrSecContainer key;
    if (const int result = getPrivateKey(key, keyStoragePath, keyIndex, keyStorageType, pin);
        result != 0)
        return result;
    if (const int result = chooseByKey(chain, key, password, keyIndex)) return result;
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    if (!store) return kvr::result::certificateStoreError;
    const bool isAdded = isNew && store->Find(chain.GetChainContainerList().front()) < 0;
    if (isNew) index = chain.Store();
    if (index < 0) return index;

    CertMetadata metadata;
    metadata.add(CertMetadata::KeyStorageType, keyStorageType);
    metadata.add(CertMetadata::KeyIndex, keyIndex);
    metadata.add(CertMetadata::KeyStoragePath, keyStoragePath);
    metadata.add(CertMetadata::KeyName, keyName);
    CertMetadata before;
    store->GetMeta(before, index);
    const bool isElsewhere = std::ranges::any_of(metadata.records, [&](const auto& record) {
        return record.value != before.getRecordData(record.type);
    });
    int result = kvr::result::keyNotLoaded;
    if (store->SetMeta(metadata, index) == 0) {
        if (!isElsewhere || forgetSecrets((*this)->username, index)) return index;
        // Without room even for that, the new key has to stay: callers delete it after a failure.
        if (store->SetMeta(before, index) != 0) return index;
        result = kvr::result::configurationNotRead;
    }
    if (isAdded) store->Del(index);  // nobody would find its key
    return result;
}

int CertProcessor::getMetadataForCert(int index, CertMetadata& metadata) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    return store ? store->GetMeta(metadata, index) : kvr::result::certificateNotLoaded;
}

int CertProcessor::getPrivateKey(KvrSecContainer& out, const std::string& storagePath, int keyIndex,
                                 int storageType, const std::string& pin) {
    const std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(*this, storagePath, pin, storageType));
    if (!storage) return kvr::result::keyStorageNotOpened;
    SecContainer container;
    if (storage->Get(container, keyIndex, -1) < 0 || container.size() < KeyStorage::olderKeySize)
        return kvr::result::keyNotLoaded;
    out.assign(container.data(), KeyStorage::keyPartSize(container.size()));
    return 0;
}

int CertProcessor::checkKeyPass(const std::string& storagePath, int keyIndex, int storageType,
                                const std::string& pin, const std::string& password,
                                int certIndex) {
    KvrSecContainer container;
    if (const int result = getPrivateKey(container, storagePath, keyIndex, storageType, pin);
        result != 0)
        return result;
    if (container.size() == KeyStorage::olderKeySize) {
        KeyFactory::PrivateKey key;
        return openOlder(container, password, key) ? 0 : kvr::result::wrongKeyPassword;
    }
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    if (!store) {
        log::debug("cant open cert storage for pkey check");
        return kvr::result::certificateStoreError;
    }
    SecContainer certificate;
    if (store->getContainer(certificate, certIndex) != 0) {
        log::debug("cant get container");
        return kvr::result::certificateNotLoaded;
    }
    return checkPkcs15(container, password, certificate, keyIndex);
}

}  // namespace UserInterface
