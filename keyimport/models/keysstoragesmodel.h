// A tree of the key storages with the keys in them, and what can be done with a key.
//
// Cards and tokens tell nothing without a PIN, so no keys are shown below them. The tree is read
// beside the GUI thread: after refresh(), and after each change, the rows follow later.
#pragma once

#include <QStandardItemModel>
#include <QVariantMap>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/config/records.h"
#include "core/keys/keystorage.h"
#include "core/users/context.h"
#include "gui/shared/questions.h"
#include "gui/shared/worker.h"
#include "keyimport/models/storagefinder.h"

class KeysStoragesModel : public QStandardItemModel {
    Q_OBJECT

public:
    enum ItemType { Storage, Key };
    Q_ENUM(ItemType)
    enum DataRole {
        NameRole = Qt::UserRole + 1,
        TypeRole,
        // Of keys only
        StorageIdRole,       // row of the storage
        KeyIdRole,           // index in its storage
        ExpirationDateRole,  // of its password; begins with a digit unless it cannot be told
        // Of storages only
        IsLockedRole,  // whether its keys need a PIN to be seen
    };
    Q_ENUM(DataRole)

    explicit KeysStoragesModel(QObject* parent = nullptr);

    QHash<int, QByteArray> roleNames() const override;

    Q_INVOKABLE void refresh() { finder_->look(); }
    /// What an item is, by the names of its roles.
    Q_INVOKABLE QVariantMap getItem(const QModelIndex& idx) const;

    /// Whether a certificate has its key there. Copies of a key look alike in the list.
    Q_INVOKABLE bool isInUse(const QModelIndex& idx) const;

    // showMessage() tells what came of these. `newStorage` is a record of StoragesModel.

    Q_INVOKABLE void removeKey(const QModelIndex& idx);
    Q_INVOKABLE void copyKey(const QModelIndex& idx, const QVariantMap& newStorage);
    /// The key's certificates follow, and their profiles forget the PIN of its former place.
    Q_INVOKABLE void moveKey(const QModelIndex& idx, const QVariantMap& newStorage);

    /// What is stored so that connecting asks for no password. Only a failure is told.
    Q_INVOKABLE void deleteKeyPassword(const QModelIndex& idx);
    Q_INVOKABLE void deleteAllKeyPasswords();

    /// Asks for the password of a key, as getItem() gives it, and answers its date.
    Q_INVOKABLE QString updateExpirationDate(const QVariantMap& idx);
    /// 0 when the user has answered, else terminatedByUser.
    Q_INVOKABLE int askPkeyPassword(const QString& keyName, int remainingTries);
    Q_INVOKABLE void setPkeyPassword(const QString& password);
    Q_INVOKABLE void rejectPkeyPassword() { questions_.refuse<answer::Text>(); }

signals:
    void showMessage(QString msgText);
    /// Indexes are void in between.
    void modelDataAboutToBeRefreshed();
    void modelDataRefreshed();
    void requirePkeyPassword(QString keyName, int remainingTries);

private:
    using StorageInfo = StoragesManager::StorageInfo;
    struct KeyInfo {
        std::string name;
        int index;
        QString expiration;
    };
    using Keys = std::vector<KeyInfo>;  // of one storage

    void show(const StorageFinder::Storages& storages, const std::vector<Keys>& keys);

    // keysstoragesmodel_changes.cpp
    struct Place;
    std::optional<Place> placeOf(const QModelIndex& idx) const;  // of a key
    template <typename Change>
    void change(const QModelIndex& idx, Change change);
    QString copy(const Place& key, const QVariantMap& newStorage, bool move);
    static bool isStill(KeyStorage& storage, const Place& key);
    std::vector<int> certificatesOf(const Place& key) const;
    static QString otherKey();

    // keysstoragesmodel_passwords.cpp
    static Keys read(Context user, const StorageInfo& place);
    static QString readKey(KeyStorage* storage, int index, SecContainer& key);
    static QString expiration(const SecContainer& key, const KvrSecContainer& password);
    std::optional<answer::Text> ask(const QString& keyName, int remainingTries);
    template <typename IsMeant, typename DeleteKeys>
    void forget(IsMeant isMeant, DeleteKeys deleteKeys);

    Context user_;
    StorageFinder::Storages storages_;  // of the rows
    Questions questions_;
    const std::shared_ptr<StorageFinder> finder_ = StorageFinder::shared();
    Worker worker_;
};

/// The certificates in the user's store that belong to a key. One that was renewed shares its key
/// with the former, and a key in another storage can have the same index and name.
std::vector<int> getCertsFromKey(int keyIndex, const std::string& keyName);
/// The first of them, or -1.
int getCertFromKey(int keyIndex, const std::string& keyName);
/// Whether a profile with that certificate keeps a password or PIN.
bool accountContainsCert(const _Account& account, int certIndex);
