// The key storages to choose from: all, or those with keys of other programs.
#pragma once

#include "gui/shared/storageslist.h"
#include "keyimport/models/storagefinder.h"

class StoragesModel : public StoragesList {
    Q_OBJECT

    Q_PROPERTY(bool importedKeys READ importedKeys WRITE setImportedKeys)

public:
    explicit StoragesModel(QObject* parent = nullptr);

    /// The rows follow later. What the user has chosen and typed is forgotten then.
    Q_INVOKABLE void refreshStoragesList() { finder_->look(); }

    bool importedKeys() const { return importedKeys_; }
    void setImportedKeys(bool imported);

    /// Whether the password opens the chosen key of a storage, and the key is the certificate's,
    /// whose index is hexadecimal: 0 or a negative code.
    int checkKeyPassword(int row, const QString& password, const QString& certIndex, int options);
    /// The same for the key that the certificate names.
    int checkKeyPassword(const QString& password, const QString& certIndex, int options);

private:
    void show();

    StorageFinder::Storages all_;
    const std::shared_ptr<StorageFinder> finder_ = StorageFinder::shared();
};
