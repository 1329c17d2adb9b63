#include "keyimport/models/storagesmodel.h"

#include "core/certs/certprocessor.h"
#include "core/hub/hui.h"
#include "core/keys/storagekind.h"
#include "core/messages/codes.h"
#include "gui/shared/realuser.h"

namespace {

/// -1 for what is no number.
int indexOf(const QString& hexadecimal) {
    bool isNumber = false;
    const int index = hexadecimal.toInt(&isNumber, 16);
    return isNumber ? index : -1;
}

}  // namespace

StoragesModel::StoragesModel(QObject* parent) : StoragesList(realUser(), parent) {
    connect(finder_.get(), &StorageFinder::found, this,
            [this](const StorageFinder::Storages& storages) {
                all_ = storages;
                show();
            });
    refreshStoragesList();
}

void StoragesModel::setImportedKeys(bool imported) {
    if (importedKeys_ == imported) return;
    importedKeys_ = imported;
    show();
}

void StoragesModel::show() {
    auto shown = all_;
    if (importedKeys_)
        std::erase_if(shown, [](const auto& one) {
            return one.type == FS || storageKind(one.type).isToken();
        });
    pin_.wipe();
    keyPassword_.wipe();
    keyIndex_ = -1;
    showStorages(std::move(shown));
}

int StoragesModel::checkKeyPassword(int row, const QString& password, const QString& certIndex,
                                    int options) {
    const int certificate = indexOf(certIndex);
    if (certificate < 0) return kvr::result::certificateNotLoaded;
    const QVariantMap key = get(row, true);
    if (!key.contains("key_index")) return kvr::result::keyStorageNotOpened;
    return UserInterface::CertProcessor(&owner_, CertStorage::UserCerts, options)
        .checkKeyPass(key["mount_point"].toByteArray().toStdString(), key["key_index"].toInt(),
                      key["kstype"].toInt(), plain(key["pin"].toString()), plain(password),
                      certificate);
}

int StoragesModel::checkKeyPassword(const QString& password, const QString& certIndex,
                                    int options) {
    const int certificate = indexOf(certIndex);
    if (certificate < 0) return kvr::result::certificateNotLoaded;
    UserInterface::CertProcessor certificates(&owner_, CertStorage::UserCerts, options);
    CertMetadata metadata;
    if (certificates.getMetadataForCert(certificate, metadata) != 0) return -1;
    const auto key = UserInterface::keyParamsIn(metadata);
    return certificates.checkKeyPass(key.storagePath, key.containerIndex, key.storageType,
                                     plain(pin()), plain(password), certificate);
}
