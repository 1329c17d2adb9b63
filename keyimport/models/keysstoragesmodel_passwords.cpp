// Passwords of keys: those that are stored, and how long they are good.
#include <algorithm>
#include <ctime>
#include <list>
#include <memory>

#include "common/text.h"
#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/guarded.h"
#include "gui/shared/realuser.h"
#include "gui/shared/texts.h"
#include "keyimport/models/keysstoragesmodel.h"

namespace {

constexpr std::time_t validity = 180 * 86400;
constexpr int attempts = 5;

Config profileStore(const Context& user) {
    return Config(Personals(user.username, "").CfgPath());
}

std::list<_Account> profilesIn(const Config& config) {
    std::list<_Account> profiles;
    config.ListAccounts(profiles);
    return profiles;
}

/// The stored password of a key, or that of a profile with its certificate.
KvrSecContainer storedPassword(const Config& config, const std::string& key, int certificate) {
    KvrSecContainer password = config.GetKeyContainerPassword(key);
    if (!password.empty()) return password;
    for (const _Account& profile : profilesIn(config)) {
        if (!accountContainsCert(profile, certificate)) continue;
        profile.userConfig.password.getPasswdContainer(password);
        break;
    }
    return password;
}

/// Key containers hold the time of the clock on the wall.
QString dateOf(std::time_t time) {
    std::tm fields;
    char text[128];
    if (!gmtime_r(&time, &fields)) return {};
    return QString::fromUtf8(
        text, static_cast<int>(std::strftime(text, sizeof text, "%H:%M:%S, %d %B %Y ", &fields)));
}

}  // namespace

std::vector<int> getCertsFromKey(int keyIndex, const std::string& keyName) {
    const std::unique_ptr<CertStorage> store(
        CertStorage::Open(getRealUserName(), CertStorage::UserCerts));
    std::list<int> certificates;
    if (store) store->List(certificates);
    // They know the whole name. Containers have the start of a long one, and lists show that.
    const auto isShown = [&](const SecContainer& name) {
        const SecContainer kept = KeyStorage::makeContainer({}, name.text());
        return kvr::printable(std::string(kept.text())) == keyName;
    };
    std::vector<int> found;
    for (const int certificate : certificates) {
        CertMetadata key;
        if (store->GetMeta(key, certificate) == 0 &&
            CertMetadata::toNumber(key.getRecordData(CertMetadata::KeyIndex), -1) == keyIndex &&
            isShown(key.getRecordData(CertMetadata::KeyName)))
            found.push_back(certificate);
    }
    return found;
}

int getCertFromKey(int keyIndex, const std::string& keyName) {
    const auto found = getCertsFromKey(keyIndex, keyName);
    return found.empty() ? -1 : found.front();
}

bool accountContainsCert(const _Account& account, int certIndex) {
    bool isNumber = false;
    return qt(account.userConfig.cert).toInt(&isNumber, 16) == certIndex && isNumber &&
           account.presentMask & _Account::secrets;
}

/// Reads the key part of a container. Otherwise answers why its password has no date.
QString KeysStoragesModel::readKey(KeyStorage* storage, int index, SecContainer& key) {
    if (!storage || storage->Get(key, index, -1) <= 0) return tr("Failed to read key container");
    if (key.size() < KeyStorage::newerKeySize) return tr("This type of container is not supported");
    key.assign(key.data(), KeyStorage::newerKeySize);
    return {};
}

/// When the password of a key expires.
QString KeysStoragesModel::expiration(const SecContainer& key, const KvrSecContainer& password) {
    const std::time_t set = KeyStorage::getPasswordSetTime(key.text(), password.text());
    return set > 0 ? dateOf(set + validity) : tr("Wrong key password");
}

KeysStoragesModel::Keys KeysStoragesModel::read(Context user, const StorageInfo& place) {
    if (KeyStorage::needsPin(place.type)) return {};
    const std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(&user, place.mountPoint, "", place.type));
    if (!storage) return {};
    const Config config = profileStore(user);
    const auto expirationOf = [&](const KeyStorage::key_param& key) {
        const int certificate = getCertFromKey(key.index, key.name);
        if (certificate < 0) return tr("Unavailable");
        const KvrSecContainer password = storedPassword(config, key.name, certificate);
        if (password.empty()) return tr("Unavailable");
        SecContainer container;
        const QString problem = readKey(storage.get(), key.index, container);
        return problem.isEmpty() ? expiration(container, password) : problem;
    };
    Keys keys;
    for (const auto& key : storage->containers())
        keys.push_back({key.name, key.index, expirationOf(key)});
    return keys;
}

QString KeysStoragesModel::updateExpirationDate(const QVariantMap& idx) {
    const std::size_t row = idx["storageId"].toUInt();
    const StorageInfo place = row < storages_.size() ? storages_[row] : StorageInfo();
    SecContainer key;
    const QString problem = awaitUndisturbed([&] {
        const std::unique_ptr<KeyStorage> storage(
            KeyStorage::Open(&user_, place.mountPoint, "", place.type));
        return readKey(storage.get(), idx["keyId"].toInt(), key);
    });
    if (!problem.isEmpty()) return problem;

    QString date = tr("Wrong key password");
    const QString wrong = date;
    for (int left = attempts; left > 0 && date == wrong; --left) {
        const auto given = ask(idx["name"].toString(), left);
        if (!given) break;
        date = awaitUndisturbed([&] { return expiration(key, given->value); });
    }
    return date;
}

std::optional<answer::Text> KeysStoragesModel::ask(const QString& keyName, int remainingTries) {
    return questions_.ask<answer::Text>(
        [=, this] { emit requirePkeyPassword(keyName, remainingTries); });
}

int KeysStoragesModel::askPkeyPassword(const QString& keyName, int remainingTries) {
    return ask(keyName, remainingTries) ? 0 : kvr::result::terminatedByUser;
}

void KeysStoragesModel::setPkeyPassword(const QString& password) {
    questions_.answer(answer::Text{secret(password), false, false});
}

/// Deletes what the profiles keep, then what is stored for keys. Says so when anything stays.
template <typename IsMeant, typename DeleteKeys>
void KeysStoragesModel::forget(IsMeant isMeant, DeleteKeys deleteKeys) {
    bool all = true;
    const bool done = guarded("KeysStoragesModel::forget", [&] {
        Config config = profileStore(user_);
        for (_Account& profile : profilesIn(config))
            if (isMeant(profile) && config.ForgetSecrets(profile) != 0) all = false;
        deleteKeys(config);
    });
    if (!done || !all) emit showMessage(tr("Failed to delete passwords"));
}

void KeysStoragesModel::deleteKeyPassword(const QModelIndex& idx) {
    if (!idx.isValid()) return emit showMessage(otherKey());
    if (idx.data(TypeRole) != Key) return;
    const std::string name = idx.data(NameRole).toString().toStdString();
    const auto certificates = getCertsFromKey(idx.data(KeyIdRole).toInt(), name);
    const auto hasCertificate = [&](const _Account& profile) {
        return std::ranges::any_of(certificates, [&](int certificate) {
            return accountContainsCert(profile, certificate);
        });
    };
    forget(hasCertificate, [&](Config& config) { config.DeleteKeyContainerPassword(name); });
}

void KeysStoragesModel::deleteAllKeyPasswords() {
    forget([](const _Account& profile) { return profile.presentMask & _Account::secrets; },
           [](Config& config) { config.DeleteKeyContainerPasswords(); });
}
