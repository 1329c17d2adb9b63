// User certificates together with their private keys.
#include <algorithm>
#include <filesystem>
#include <memory>
#include <optional>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/models/certificatemodel.h"
#include "gui/models/keyplace.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

/// What a file holds that belongs to the user's own key storage: a request tells its user of it.
std::optional<KeyStorage::key_param> ownContainer(const QString& file) {
    Executor* const user = Executor::instance();
    const std::filesystem::path path(file.toStdString());
    KeyStorage::key_param key;
    key.index = KeyStorage::string2index(path.parent_path().filename());
    const std::string own =
        Personals(user->username, "").KeyPath() + "/" + indexToString(key.index) + "/key";
    std::error_code missing;
    if (!std::filesystem::equivalent(path, own, missing)) return {};
    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(user, "", "", KeyStorage::FS));
    if (!storage || storage->TakeNameByIndex(key.name, key.index) != 0) return {};
    return key;
}

}  // namespace

int CertificateModel::appendKeyPair(const QByteArray& key_storage_path,
                                    const QString& imported_key_name,
                                    const QString& key_storage_pin,
                                    const QString& imported_cert_path, int ks_type,
                                    int ras_version) {
    if (type_ != USER) {
        tell(tr("Cannot import key pair"));
        return kvr::result::invalidParameters;
    }
    const QString certificate = localPath(imported_cert_path), key = localPath(imported_key_name);
    if (certificate.isEmpty() || key.isEmpty()) {
        kvr::log::info("Cannot import key pair from \"%s\" and \"%s\"") %
            imported_cert_path.toStdString() % imported_key_name.toStdString();
        tell(qt(kvr::messages::error_string(kvr::result::invalidParameters)));
        return kvr::result::invalidParameters;
    }
    if (const auto own = ownContainer(key))
        return appendCertWithKeyMatching(certificate, "", own->index, qt(own->name), "",
                                         KeyStorage::FS, ras_version);
    kvr::log::info("Import key pair from \"%s\" and \"%s\"") % certificate.toStdString() %
        key.toStdString();
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::CertPath, certificate.toStdString());
    bag.appendStringParameter(Param::CertKind, "user");
    bag.appendStringParameter(Param::TargetStoragePath, key_storage_path.toStdString());
    bag.appendStringParameter(Param::Pin, plain(key_storage_pin));
    bag.appendStringParameter(Param::KeyStoragePath, key.toStdString());
    bag.numbers = {{Param::KeyStorageType, ks_type}, {Param::RasVersion, ras_version}};
    return finishKeyImport(Executor::instance()->run(Command::AddKeyPair, bag), certificate,
                           qt(kvr::messages::import_cert_and_key_success()));
}

int CertificateModel::appendCertWithKeyMatching(const QString& imported_cert_path,
                                                const QByteArray& key_storage_path, int key_index,
                                                const QString& key_name,
                                                const QString& key_storage_pin, int ks_type,
                                                int ras_version) {
    if (type_ != USER) {
        tell(tr("Cannot import certificate with key matching"));
        return kvr::result::invalidParameters;
    }
    const QString certificate = localPath(imported_cert_path);
    const bool isComplete = key_index >= 0 && !certificate.isEmpty();
    kvr::log::info(isComplete ? "Import certificate from \"%s\" and bind it with key \"%s\" (key "
                                "index: %s, ks type: %d)"
                              : "Cannot import certificate from \"%s\" and bind it with key \"%s\" "
                                "(key index: %s, ks type: %d)") %
        imported_cert_path.toStdString() % key_name.toStdString() % indexToString(key_index) %
        ks_type;
    if (!isComplete) {
        tell(qt(kvr::messages::error_string(kvr::result::invalidParameters)));
        return kvr::result::invalidParameters;
    }
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::CertPath, certificate.toStdString());
    bag.appendStringParameter(Param::CertKind, "user");
    bag.appendStringParameter(Param::KeyStoragePath, key_storage_path.toStdString());
    bag.appendStringParameter(Param::Pin, plain(key_storage_pin));
    bag.appendStringParameter(Param::KeyName, key_name.toStdString());
    bag.numbers = {{Param::KeyStorageType, ks_type},
                   {Param::KeyIndex, key_index},
                   {Param::RasVersion, ras_version}};

    if (ks_type == KeyStorage::USB_FLASH) {
        kvr::log::debug("Storage is USB_FLASH");
        const QString question = tr("The key will be copied to the system storage. Continue?");
        if (Executor::instance()->askYesNo(question.toStdString(), false) != 1) {
            tell(tr("Terminated by user"));
            return kvr::result::terminatedByUser;
        }
    }
    int result = kvr::result::wrongKeyPassword;
    for (int attempts = 5; attempts > 0 && result == kvr::result::wrongKeyPassword; --attempts) {
        kvr::WipedText password;
        result = Executor::instance()->askPasswordToTry(password, key_name, attempts);
        if (result != 0) break;
        bag.setParam(Param::KeyPassword, password);
        result = Executor::instance()->run(Command::BindCertificate, bag);
    }
    return finishKeyImport(result, certificate, tr("Certificate successfuly imported"));
}

int CertificateModel::finishKeyImport(int result, const QString& path, const QString& success) {
    if (result < 0) {
        tell(qt(kvr::messages::error_string(result)));
        return result;
    }
    announceChange();
    emit certificateSuccessfullyAdded();
    finishImport(path, result, success);
    return 0;
}

QString CertificateModel::getKeyNameForCert(int number) const {
    const Row* const chosen = row(number);
    CertMetadata metadata;
    if (!chosen || UserInterface::CertProcessor(Executor::instance(), listed_)
                           .getMetadataForCert(chosen->first, metadata) != 0)
        return "";
    const auto key = keyPlaceIn(metadata);
    if (key.containerName.empty()) return "";
    const bool isOnDisk = key.storageType == KeyStorage::USB_FLASH;
    const QString storage = !isOnDisk                 ? storageName(key.storageType)
                            : key.storagePath.empty() ? storageName(KeyStorage::FS)
                                                      : qt(key.storagePath);
    return storage + "/" + qt(key.containerName);
}

bool CertificateModel::certHasKey(int number) const {
    const Row* const chosen = row(number);
    const std::unique_ptr<CertStorage> store(
        CertStorage::Open(Executor::instance()->username, listed_));
    CertMetadata metadata;
    if (!chosen || !store) return false;
    store->GetMeta(metadata, chosen->first);
    return std::ranges::count_if(metadata.records, [](const auto& record) {
               return record.type == CertMetadata::KeyIndex ||
                      record.type == CertMetadata::KeyStorageType;
           }) >= 2;
}
