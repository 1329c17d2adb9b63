#include "gui/models/storagesmodel.h"

#include <algorithm>
#include <memory>

#include "core/certs/certprocessor.h"
#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/texts.h"

using Storage = std::unique_ptr<KeyStorage>;

namespace {

constexpr int failed = -1;

int generationOf(KeyStorage& storage, int index) {
    SecContainer container;
    const int size = storage.Get(container, index, -1);
    return size <= 0 ? failed : KeyStorage::generation(size);
}

}  // namespace

StoragesModel::StoragesModel(QObject* parent) : StoragesList(*Executor::instance(), parent) {}

void StoragesModel::refresh() {
    worker_.cancel();
    showStorages(awaitUndisturbed([this] { return findStorages(importedKeys_); }));
}

void StoragesModel::asyncRefresh() {
    worker_.start([imported = importedKeys_] { return findStorages(imported); },
                  [this](std::vector<StorageInfo> found) { showStorages(std::move(found)); });
}

QByteArray StoragesModel::getStoragePath(int row) const {
    const StorageInfo* const found = storage(row);
    return found ? QByteArray::fromStdString(found->mountPoint) : QByteArray();
}

int StoragesModel::getStorageType(int row) const {
    const StorageInfo* const found = storage(row);
    return found ? found->type : -1;
}

std::optional<StoragesModel::StorageInfo> StoragesModel::readable(int row) const {
    const StorageInfo* const found = storage(row);
    if (!found) return {};
    const StorageInfo copy = *found;  // the rows may change while the user is asked
    if (copy.type == IBUTTON && askiButton() != 0) return {};
    return copy;
}

QVariantList StoragesModel::getKeyList(int row, const QString& pin) const {
    const auto place = readable(row);
    if (!place) return {failed};
    return awaitUndisturbed([&, pin = secret(pin)] {
        const Storage storage(
            KeyStorage::Open(&owner_, place->mountPoint, pin.text(), place->type));
        if (!storage) return QVariantList{failed};
        QVariantList keys;
        for (const auto& key : storage->containers())
            keys << QVariantMap{{"index", key.index},
                                {"name", qt(key.name)},
                                {"proto", generationOf(*storage, key.index)}};
        return keys;
    });
}

QVariantList StoragesModel::getKeyListForImport(int row, const QString& pin) const {
    const auto place = readable(row);
    if (!place || place->type == FS) return {};
    return awaitUndisturbed([&, pin = secret(pin)] {
        std::vector<KeyStorage::key_param> files;
        KeyStorage::keyImportedContainerList(&owner_, place->mountPoint, place->type, pin.text(),
                                             files);
        QVariantList keys;
        for (const auto& file : files)
            keys << QVariantMap{{"path", qt(file.path)}, {"name", qt(file.name)}};
        return keys;
    });
}

int StoragesModel::checkKeyPassword(int row, const QString& pin, const QString& certIndex,
                                    int keyIndex, const QString& password, int proto) const {
    bool isNumber = false;
    const int certificate = certIndex.toInt(&isNumber, 16);
    const StorageInfo* const found = storage(row);
    if (!isNumber || !found) return kvr::result::certificateNotLoaded;
    return awaitUndisturbed([&, place = *found] {
        UserInterface::CertProcessor certificates(&owner_, CertStorage::UserCerts, proto);
        return certificates.checkKeyPass(place.mountPoint, keyIndex, place.type, plain(pin),
                                         plain(password), certificate);
    });
}

int StoragesModel::copyKeyToSystemStorage(int row, const QString& pin, int keyIndex) const {
    const StorageInfo* const found = storage(row);
    if (!found) return failed;
    return awaitUndisturbed([&, place = *found, pin = secret(pin)] {
        const Storage from(KeyStorage::Open(&owner_, place.mountPoint, pin.text(), place.type));
        const Storage to(KeyStorage::Open(&owner_, "", "", KeyStorage::FS));
        SecContainer container;
        if (!from || !to || from->Get(container, keyIndex, -1) <= 0 || !from->holds(keyIndex))
            return failed;
        return std::max(to->Add(container), failed);
    });
}
