/*
 * Fills the tree in two steps, so that slow storages do not hold up the window. Each `found`
 * signal of the shared finder starts a job in `worker_` that reads the keys of every storage, and
 * `show` then rebuilds all rows from the result. The storages travel with the job, so rows, keys
 * and `storages_` come from the same search.
 */
#include "keyimport/models/keysstoragesmodel.h"

#include "gui/shared/realuser.h"
#include "gui/shared/texts.h"

KeysStoragesModel::KeysStoragesModel(QObject* parent)
    : QStandardItemModel(parent), user_(realUser()) {
    connect(finder_.get(), &StorageFinder::found, this,
            [this](const StorageFinder::Storages& storages) {
                // The job works on copies of the storages and the user, not on members that may
                // change meanwhile.
                worker_.start(
                    [storages, user = user_] {
                        std::vector<Keys> keys;
                        for (const auto& storage : storages) keys.push_back(read(user, storage));
                        return keys;
                    },
                    [this, storages](const std::vector<Keys>& keys) { show(storages, keys); });
            });
    // Follows the connection, so that the result of this first search cannot be missed.
    refresh();
}

QHash<int, QByteArray> KeysStoragesModel::roleNames() const {
    static const QHash<int, QByteArray> names = {{NameRole, "name"},
                                                 {TypeRole, "type"},
                                                 {StorageIdRole, "storageId"},
                                                 {KeyIdRole, "keyId"},
                                                 {ExpirationDateRole, "expirationDate"},
                                                 {IsLockedRole, "isLocked"}};
    return names;
}

// Needs one entry in `keys` for each storage, in the same order, even if that entry is empty: both
// are indexed by `row`.
void KeysStoragesModel::show(const StorageFinder::Storages& storages,
                             const std::vector<Keys>& keys) {
    emit modelDataAboutToBeRefreshed();
    clear();
    storages_ = storages;
    for (int row = 0; row < static_cast<int>(storages.size()); ++row) {
        auto* const storage = new QStandardItem;
        storage->setData(qt(storages[row].printableName), NameRole);
        storage->setData(Storage, TypeRole);
        storage->setData(KeyStorage::needsPin(storages[row].type), IsLockedRole);
        for (const KeyInfo& info : keys[row]) {
            auto* const key = new QStandardItem;
            key->setData(qt(info.name), NameRole);
            key->setData(Key, TypeRole);
            key->setData(row, StorageIdRole);
            // The index within the storage, which need not be the key's row in the tree. A key
            // with index 4 shown first below the third storage has 2 as `StorageIdRole` and 4
            // here.
            key->setData(info.index, KeyIdRole);
            key->setData(info.expiration, ExpirationDateRole);
            storage->appendRow(key);
        }
        appendRow(storage);
    }
    emit modelDataRefreshed();
}

// Roles without a value are left out, so a storage yields just its name and type, and an invalid
// index an empty map. `IsLockedRole` is not among the roles read.
QVariantMap KeysStoragesModel::getItem(const QModelIndex& idx) const {
    QVariantMap item;
    for (const int role : {NameRole, TypeRole, StorageIdRole, KeyIdRole, ExpirationDateRole})
        if (const QVariant value = idx.data(role); value.isValid()) item[roleNames()[role]] = value;
    return item;
}
