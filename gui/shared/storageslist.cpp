#include "gui/shared/storageslist.h"

#include <chrono>
#include <memory>
#include <utility>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/ibutton.h"
#include "gui/shared/texts.h"

using namespace std::chrono_literals;

StoragesList::StoragesList(const Context& owner, QObject* parent)
    : QAbstractListModel(parent), owner_(owner) {}

int StoragesList::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(storages_.size());
}

int StoragesList::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : 1;
}

QHash<int, QByteArray> StoragesList::roleNames() const {
    static const QHash<int, QByteArray> names = {{TableDataRole, "tabledata"},
                                                 {TextRole, "text"},
                                                 {IconRole, "icon"},
                                                 {KSTypeRole, "kstype"}};
    return names;
}

QVariant StoragesList::data(const QModelIndex& index, int role) const {
    const StorageInfo* const shown = storage(index.row());
    if (!shown) return {};
    const QString name = qt(shown->printableName);
    switch (role) {
        case Qt::DisplayRole:
        case TableDataRole:
            return QVariantList{QVariantMap{{"text", name}, {"icon", QString("")}}};
        case TextRole:
            return name;
        case IconRole:
            return QString("");
        case KSTypeRole:
            return shown->type;
    }
    return {};
}

bool StoragesList::isPinRequired(int row) const {
    const StorageInfo* const found = storage(row);
    return found && KeyStorage::needsPin(found->type);
}

QString StoragesList::tryPin(int row, const QString& pin) const {
    const StorageInfo* const found = storage(row);
    const QString gone = qt(kvr::messages::error_string(kvr::result::keyStorageNotFound));
    if (!found) return gone;
    return awaitUndisturbed([&, place = *found, pin = secret(pin)] {
        const std::unique_ptr<KeyStorage> opened(
            KeyStorage::Open(&owner_, place.mountPoint, pin.text(), place.type));
        if (opened) return QString();
        return StoragesManager::isPluggedIn(place.type, place.mountPoint)
                   ? tr("Wrong PIN, or the token is locked")
                   : gone;
    });
}

QVariantMap StoragesList::get(int row, bool keys_list) const {
    const StorageInfo* const found = storage(row);
    if (!found || (importedKeys_ && found->type == FS)) return {};
    const StorageInfo chosen = *found;  // the rows may change while the user looks for the iButton
    QVariantMap record;
    QStringList names;
    if (keys_list) {
        if (chosen.type == IBUTTON && askiButton() != 0) return {};
        KvrSecContainer pin;
        pin_.getPasswdContainer(pin);
        const auto list =
            importedKeys_ ? KeyStorage::keyImportedContainerList : KeyStorage::keyContainerList;
        std::vector<KeyStorage::key_param> keys;
        const int count = awaitUndisturbed(
            [&] { return list(&owner_, chosen.mountPoint, chosen.type, pin.text(), keys); });
        if (count <= 0) return {};
        for (const auto& key : keys) names << qt(key.name);
        if (keyIndex_ >= 0 && keyIndex_ < names.size()) {
            const auto& key = keys[static_cast<std::size_t>(keyIndex_)];
            record["key_name"] = qt(key.name);
            record["key_index"] = key.index;
            record["key_path"] = qt(key.path);
        }
    }
    record["keys_list"] = names;
    record["mount_point"] = QByteArray::fromStdString(chosen.mountPoint);
    record["kstype"] = chosen.type;
    record["printable_name"] = qt(chosen.printableName);
    record["keypassword"] = keyPassword();
    record["pin"] = pin();
    return record;
}

int StoragesList::askiButton() const {
    return askForIButton(*this, *this, 1s) ? 0 : -1;
}

const StoragesList::StorageInfo* StoragesList::storage(int row) const {
    return row >= 0 && row < rowCount() ? &storages_[static_cast<std::size_t>(row)] : nullptr;
}

std::vector<StoragesList::StorageInfo> StoragesList::findStorages(bool removableOnly) {
    std::vector<StorageInfo> found;
    StoragesManager::getStoragesList(found, removableOnly);
    return found;
}

void StoragesList::showStorages(std::vector<StorageInfo> storages) {
    beginResetModel();
    storages_ = std::move(storages);
    endResetModel();
}

void StoragesList::keep(KvrPasswd& secret, const QString& text) {
    if (!secret.assign(::secret(text))) secret.wipe();
}
