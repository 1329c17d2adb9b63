// Key storages to choose from, and what the user has chosen and typed for one of them. Each program
// derives its StoragesModel from this.
#pragma once

#include <QAbstractListModel>
#include <QString>
#include <QVariantMap>
#include <vector>

#include "core/keys/storagesmanager.h"
#include "core/request/ibuttonui.h"
#include "core/secrets/kvr_passwd.h"
#include "core/users/context.h"
#include "gui/shared/texts.h"

class StoragesList : public QAbstractListModel, public iButtonUi {
    Q_OBJECT

    // For the storage in use. A text that is too long for any token or key counts as none.
    Q_PROPERTY(QString pin READ pin WRITE setPin)
    Q_PROPERTY(QString keypassword READ keyPassword WRITE setKeyPassword)
    Q_PROPERTY(int keyindex MEMBER keyIndex_)  // place in the storage's list of containers

public:
    enum ModelRole { TableDataRole = Qt::UserRole + 1, TextRole, IconRole, KSTypeRole };
    Q_ENUM(ModelRole)
    enum StorageType {
        USB_FLASH = KeyStorage::USB_FLASH,
        RUTOKEN = KeyStorage::RUTOKEN,
        FS = KeyStorage::FS,
        IBUTTON = KeyStorage::IBUTTON,
        DEFAULT = KeyStorage::DEFAULT,
        JACARTA = KeyStorage::JACARTA,
        ESMART = KeyStorage::ESMART,
        RUTOKEN_P11 = KeyStorage::RUTOKEN_P11,
        SEED_FS = KeyStorage::SEED_FS,
        TLS_CA = KeyStorage::TLS_CA,
        TLS_RES = KeyStorage::TLS_RES,
    };
    Q_ENUM(StorageType)

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    Q_INVOKABLE int count() const { return rowCount(); }
    /// All that others need to use the storage: "mount_point", "kstype", "printable_name", "pin",
    /// "keypassword", and with `keys_list` the names of its containers under that name. Then the
    /// chosen one is "key_name", "key_index" and "key_path". Empty when the storage has none or
    /// does not open.
    Q_INVOKABLE QVariantMap get(int row, bool keys_list = false) const;

    Q_INVOKABLE bool isPinRequired(int row) const;
    /// Tries a PIN, once, as tokens count the wrong ones. Answers why it doesn't open the storage,
    /// for the user, or nothing.
    Q_INVOKABLE QString tryPin(int row, const QString& pin) const;

    QString pin() const { return qt(pin_); }
    QString keyPassword() const { return qt(keyPassword_); }
    void setPin(const QString& pin) { keep(pin_, pin); }
    void setKeyPassword(const QString& password) { keep(keyPassword_, password); }

    /// Asks the user to touch the reader, for a second. 0: done.
    int askiButton() const override;

signals:
    void showIButtonRequest(QString text) const;
    void closeIButtonRequest() const;

protected:
    using StorageInfo = StoragesManager::StorageInfo;

    /// Whose storages they are.
    explicit StoragesList(const Context& owner, QObject* parent = nullptr);

    /// Null for a row outside the list.
    const StorageInfo* storage(int row) const;
    /// Looks at the hardware and waits for it. With `removableOnly`, not at tokens.
    static std::vector<StorageInfo> findStorages(bool removableOnly);
    void showStorages(std::vector<StorageInfo> storages);

    static void keep(KvrPasswd& secret, const QString& text);

    mutable Context owner_;  // opening a storage takes it as changeable
    KvrPasswd pin_, keyPassword_;
    int keyIndex_ = -1;
    /// Whether keys of other programs are looked for, to import them.
    bool importedKeys_ = false;

private:
    std::vector<StorageInfo> storages_;
};
