#include "testbed/service/identity.h"

#include <algorithm>
#include <cstdlib>

#include "common/wipe.h"
#include "core/certs/certprocessor.h"
#include "core/messages/codes.h"
#include "core/users/rights.h"
#include "testbed/service/failure.h"

namespace service {
namespace {

/// A container of a storage in its two parts: the key part and the name.
struct Parts {
    Parts(KeyStorage& storage, int index) {
        SecContainer all;
        const int size = storage.Get(all, index, -1);
        const int ofKey = KeyStorage::keyPartSize(std::max(size, 0));
        if (size < ofKey) throw Failure(kvr::result::keyNotLoaded);
        key.assign(all.data(), ofKey);
        name.assign(all.data() + ofKey, size - ofKey);
    }
    SecContainer key, name;
};

}  // namespace

Identity::Identity(const Plan& plan)
    : pin_(plan.profile.userConfig.pin), password_(plan.profile.userConfig.password) {
    context_.username = plan.user;
    const std::string& text = plan.profile.userConfig.cert;
    const int index = static_cast<int>(std::strtol(text.c_str(), nullptr, 16));
    CertMetadata metadata;
    kvr::asUser(plan.user, [&] {
        const std::unique_ptr<CertStorage> store(
            CertStorage::Open(&context_, CertStorage::UserCerts));
        if (text.empty() || !store || store->getContainer(certificate_, index) < 0)
            throw Failure(kvr::result::userCertificateNotLoaded);
        if (store->GetMeta(metadata, index) < 0) throw Failure(kvr::result::keyNotLoaded);
    });
    const SecContainer path = metadata.getRecordData(CertMetadata::KeyStoragePath);
    storagePath_.assign(path.begin(), path.end());
    storageType_ = CertMetadata::toNumber(metadata.getRecordData(CertMetadata::KeyStorageType), 0);
    index_ = CertMetadata::toNumber(metadata.getRecordData(CertMetadata::KeyIndex), 0);
}

/// The certificate tells where its key is, and its owner may have written anybody's folder there.
/// Tokens open to a PIN, and their modules keep files and threads for all users.
template <typename Work>
auto Identity::inStorage(const Work& work) {
    const auto run = [&] { return work(*openStorage()); };
    return KeyStorage::needsPin(storageType_) ? run() : kvr::asUser(context_.username, run);
}

SecContainer Identity::key() {
    key_ = inStorage([&](KeyStorage& storage) { return Parts(storage, index_).key; });
    // Engines would call its password wrong, and the user would be asked for another one.
    KvrSecContainer password;
    password_.getPasswdContainer(password);
    constexpr int strange = kvr::result::keyOfAnotherCertificate;
    if (UserInterface::CertProcessor::checkKey(key_, kvr::WipedText(password.text()),
                                               certificate_) == strange)
        throw Failure(strange);
    return key_;
}

bool Identity::replaceKey(const SecContainer& container) {
    return inStorage([&](KeyStorage& storage) {
        const Parts stored(storage, index_);
        SecContainer renewed = container;
        renewed.append(stored.name);
        if (stored.key != key_ ||
            storage.Update(renewed, index_, static_cast<int>(renewed.size())) < 0)
            return false;
        key_ = container;
        return true;
    });
}

std::unique_ptr<KeyStorage> Identity::openStorage() {
    KvrSecContainer pin;
    pin_.getPasswdContainer(pin);
    const std::string_view secret(reinterpret_cast<const char*>(pin.data()), pin.size());
    std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(&context_, storagePath_, secret, storageType_));
    if (!storage) throw Failure(kvr::result::keyStorageNotOpened);
    return storage;
}

}  // namespace service
