// Keys are removed, copied and moved.
#include <algorithm>
#include <memory>

#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/users/personals.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/guarded.h"
#include "gui/shared/realuser.h"
#include "gui/shared/texts.h"
#include "keyimport/models/keysstoragesmodel.h"

using StorageInfo = StoragesManager::StorageInfo;

struct KeysStoragesModel::Place {
    StorageInfo storage;
    int index;
    std::string name;
};

namespace {

using Opened = std::unique_ptr<KeyStorage>;

Opened open(Context& user, const StorageInfo& storage, std::string_view pin = {}) {
    return Opened(KeyStorage::Open(&user, storage.mountPoint, pin, storage.type));
}

/// Stores a container for good: a disk may be pulled out at any time.
int add(KeyStorage& storage, const SecContainer& container) {
    const int index = storage.Add(container);
    SecContainer written;
    if (index < 0 ||
        (storage.Get(written, index, -1) > 0 && written == container && storage.holds(index)))
        return index;
    storage.Del(index);
    return -1;
}

/// Tells a certificate of a key where the key is now.
bool tellCertificate(int certificate, const StorageInfo& to, int index) {
    const std::unique_ptr<CertStorage> store(
        CertStorage::Open(getRealUserName(), CertStorage::UserCerts));
    CertMetadata key;
    if (!store || store->GetMeta(key, certificate) != 0) return false;
    std::erase_if(key.records, [](const CertMetadata::Record& record) {
        return record.type != CertMetadata::KeyName;
    });
    key.add(CertMetadata::KeyIndex, index);
    key.add(CertMetadata::KeyStoragePath, to.mountPoint);
    key.add(CertMetadata::KeyStorageType, to.type);
    // A token counts the PIN of another place as a wrong one.
    return guarded("Moving a key",
                   [&] {
                       Config(Personals(getRealUserName(), "").CfgPath())
                           .ForgetSecrets(certificate, _Account::KeyPin);
                   }) &&
           store->SetMeta(key, certificate) == 0;
}

}  // namespace

std::optional<KeysStoragesModel::Place> KeysStoragesModel::placeOf(const QModelIndex& idx) const {
    const std::size_t row = idx.data(StorageIdRole).toUInt();
    if (idx.data(TypeRole) != Key || row >= storages_.size()) return {};
    return Place{storages_[row], idx.data(KeyIdRole).toInt(),
                 idx.data(NameRole).toString().toStdString()};
}

/// Runs a change of a key, which answers what to tell.
template <typename Change>
void KeysStoragesModel::change(const QModelIndex& idx, Change change) {
    if (!idx.isValid()) return emit showMessage(otherKey());  // gone since the user chose it
    const auto key = placeOf(idx);
    if (!key) return;
    const QString message = awaitUndisturbed([&]() -> QString { return change(*key); });
    if (!message.isEmpty()) emit showMessage(message);
    refresh();
}

/// Meanwhile another program may have given the key's index to another key.
bool KeysStoragesModel::isStill(KeyStorage& storage, const Place& key) {
    std::string name;
    return storage.TakeNameByIndex(name, key.index) == 0 && name == key.name &&
           storage.holds(key.index);
}

/// The certificates that have their key there. Another storage may hold a copy of it, or somebody
/// else's key with the same number and name.
std::vector<int> KeysStoragesModel::certificatesOf(const Place& key) const {
    const std::unique_ptr<CertStorage> store(
        CertStorage::Open(getRealUserName(), CertStorage::UserCerts));
    const auto isElsewhere = [&](int certificate) {
        CertMetadata metadata;
        if (!store || store->GetMeta(metadata, certificate) != 0) return false;
        const auto known = UserInterface::keyParamsIn(metadata);
        if (known.storageType != key.storage.type) return true;
        if (known.storagePath == key.storage.mountPoint) return false;
        if (known.storageType != KeyStorage::USB_FLASH) return true;
        // A removable disk may have come to another place. Then the old one has no such key.
        Context user = user_;
        const auto before =
            open(user,
                 {.mountPoint = known.storagePath, .printableName = {}, .type = known.storageType});
        return before && isStill(*before, key);
    };
    auto certificates = getCertsFromKey(key.index, key.name);
    std::erase_if(certificates, isElsewhere);
    return certificates;
}

bool KeysStoragesModel::isInUse(const QModelIndex& idx) const {
    const auto key = placeOf(idx);
    return key && !certificatesOf(*key).empty();
}

void KeysStoragesModel::removeKey(const QModelIndex& idx) {
    change(idx, [this](const Place& key) {
        const auto storage = open(user_, key.storage);
        if (!storage)
            return tr("Failed to remove container. Storage %1 not found.")
                .arg(qt(key.storage.mountPoint));
        if (!isStill(*storage, key)) return otherKey();
        return storage->Del(key.index) < 0 ? tr("Failed to remove key container from storage")
                                           : QString();
    });
}

void KeysStoragesModel::copyKey(const QModelIndex& idx, const QVariantMap& newStorage) {
    change(idx, [&](const Place& key) { return copy(key, newStorage, false); });
}

void KeysStoragesModel::moveKey(const QModelIndex& idx, const QVariantMap& newStorage) {
    change(idx, [&](const Place& key) { return copy(key, newStorage, true); });
}

QString KeysStoragesModel::copy(const Place& key, const QVariantMap& newStorage, bool move) {
    const auto from = open(user_, key.storage);
    SecContainer container;
    if (!from || from->Get(container, key.index, -1) <= 0)
        return tr("Failed to get key container from storage");
    if (!isStill(*from, key)) return otherKey();

    const StorageInfo target{.mountPoint = newStorage["mount_point"].toByteArray().toStdString(),
                             .printableName = {},
                             .type = newStorage["kstype"].toInt()};
    const auto to = open(user_, target, secret(newStorage["pin"].toString()).text());
    const int index = to ? add(*to, container) : -1;
    if (index < 0) return tr("Failed to add key container in new storage");
    if (!move) return tr("Key container successfully copied in new storage");

    const auto tell = [&](int certificate) { return tellCertificate(certificate, target, index); };
    if (!std::ranges::all_of(certificatesOf(key), tell) || from->Del(key.index) < 0)
        return tr("Failed to remove key container from current storage");
    return tr("Key container successfully moved in new storage");
}

QString KeysStoragesModel::otherKey() {
    return tr("The key container is no longer in its place. The list is updated");
}
