// The key storages of kvrg, with the keys in them.
//
// Tokens are slow. While one is read for an answer, the screens stay alive, but take no input.
#pragma once

#include <QVariantList>
#include <optional>

#include "gui/shared/storageslist.h"
#include "gui/shared/worker.h"

class StoragesModel : public StoragesList {
    Q_OBJECT

    /// Lists what keys can be imported from; counts from the next refresh on.
    Q_PROPERTY(bool importedKeys MEMBER importedKeys_ NOTIFY importedKeysChanged)

public:
    explicit StoragesModel(QObject* parent = nullptr);

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void refreshStoragesList() { refresh(); }
    /// The rows follow later.
    Q_INVOKABLE void asyncRefresh();

    Q_INVOKABLE QByteArray getStoragePath(int row) const;
    Q_INVOKABLE int getStorageType(int row) const;  // -1 for a row outside the list
    Q_INVOKABLE bool isUsbStorage(int row) const { return getStorageType(row) == USB_FLASH; }

    /// "index", "name" and "proto" of each key: the gateways' generation, 3 or 4, or -1 for what
    /// cannot be read. [-1] when the storage does not open.
    Q_INVOKABLE QVariantList getKeyList(int row, const QString& pin = {}) const;
    /// "path" and "name" of each key file of another program.
    Q_INVOKABLE QVariantList getKeyListForImport(int row, const QString& pin = {}) const;

    /// 0, or a negative code unless the password opens the key and the key is that of the
    /// certificate, whose index is hexadecimal.
    Q_INVOKABLE int checkKeyPassword(int row, const QString& pin, const QString& certIndex,
                                     int keyIndex, const QString& password, int proto) const;
    /// The index that the copy has there, or -1.
    Q_INVOKABLE int copyKeyToSystemStorage(int row, const QString& pin, int keyIndex) const;

signals:
    void importedKeysChanged();

private:
    /// The storage in that row, once the user has presented it.
    std::optional<StorageInfo> readable(int row) const;

    Worker worker_;
};
