// Profiles as maps of named values.
#include <QByteArray>
#include <memory>
#include <stdexcept>

#include "core/certs/certmetadata.h"
#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "gui/app/executor.h"
#include "gui/models/keyplace.h"
#include "gui/models/profilesmodel.h"
#include "gui/shared/texts.h"

QVariantMap ProfilesModel::get(int row, bool reloadFromFile) {
    if (row == -1) return getNewEmptyProfile();
    _Account* const shown = profile(row);
    if (!shown) return {};
    if (reloadFromFile) {
        // Into a new record: one that held values before would keep those that the file has lost.
        _Account stored(shown->name);
        if (Config(storePath_).GetAccount(stored) == 0) {
            *shown = std::move(stored);
            listOwnAddress(*shown);
        }
    }
    return describe(*shown);
}

QVariantMap ProfilesModel::describe(const _Account& profile) const {
    const ConnectionConfigStruct& own = profile.connection;
    const UserConfigStruct& user = profile.userConfig;
    const bool isTcp =
        profile.presentMask & _Account::ConnectionType ? own.isTcp : own.params.rasVersion == 4;
    const QString secret = qt(user.password);
    const auto secretIf = [&](_Account::Field kind) {
        return profile.presentMask & kind ? secret : QString("");
    };
    const std::pair<std::string, std::string> none;
    const bool hasDefaultPassword =
        Executor::instance()->getDefaultPasswd(Executor::instance()->username) != none;

    QVariantMap values = {
        {profileName, qt(profile.name)},
        {address, qt(own.address)},
        {versionAs, own.params.rasVersion},
        {remotePort, int{own.params.serverPort}},
        {localPort, int{own.params.localPort}},
        {attemptsCount, own.params.connectTryCount},
        {waitInterval, own.params.connectTryInterval},
        {timeToDisconnect, own.params.disconnectOnTimeout},
        {protocol, int{isTcp}},
        {authenticationType, static_cast<int>(user.authType)},
        {login, qt(user.login)},
        {password, secretIf(_Account::UserPassword)},
        {keyPassword, secretIf(_Account::KeyPassword)},
        {hasStoredPassword, !secret.isEmpty()},
        {pin, qt(user.pin)},
        {isPassword, hasDefaultPassword},
        {isDefault, qt(profile.name) == defaultProfile_},
        {useProxyServer, !own.proxy.address.empty()},
        {proxyAddress, qt(own.proxy.address)},
        {proxyPort, int{own.proxy.port}},
        {authentification, qt(own.proxy.auth)},
        {proxyLogin, qt(own.proxy.login)},
        {proxyPassword, qt(own.proxy.password)},
        {connections, describe(profile.connections)},
        {certificate, ""},
        {certificateIndex, qt(user.cert)},
        {keyStorageType, KeyStorage::DEFAULT},
        {keyContainer, ""},
        {keyStoragePath, ""},
        {keyIndex, -1},
    };
    const int index = certificateOf(profile, "integer");
    if (index < 0) return values;
    if (const auto known = certificates_.find(index); known != certificates_.end())
        values[certificate] = qt(known->second.subject.commonName);
    getKeyInfo(index, values);
    return values;
}

int ProfilesModel::certificateOf(const _Account& profile, const char* kind) try {
    const std::string& text = profile.userConfig.cert;
    return text.empty() ? -1 : std::stoi(text, nullptr, 16);
} catch (const std::logic_error& error) {
    kvr::log::debug("Cannot convert certificate index from string to %s: %s") % kind % error.what();
    return -1;
}

/// Where the certificate's key is, if it has one.
void ProfilesModel::getKeyInfo(int certificate, QVariantMap& values) {
    const std::unique_ptr<CertStorage> store(
        CertStorage::Open(Executor::instance(), CertStorage::UserCerts));
    CertMetadata metadata;
    if (!store || store->GetMeta(metadata, certificate) != 0) return;
    const auto key = keyPlaceIn(metadata);
    if (key.containerName.empty()) return;
    const QString storage = storageName(key.storageType);
    const QByteArray path = key.storagePath.empty() ? QObject::tr("System").toUtf8()
                                                    : QByteArray::fromStdString(key.storagePath);
    values[keyStorageType] = key.storageType;
    values[keyIndex] = key.containerIndex;
    values[keyContainer] = storage + "/" + qt(key.containerName);
    values[keyStoragePath] = storage + " [" + path.toHex(':').toUpper() + "]";
}

QVariantList ProfilesModel::describe(const Connections& connections) {
    QVariantList maps;
    for (const ConnectionConfigStruct& one : connections)
        maps << QVariantMap{{address, qt(one.address)},     {tcpPort, int{one.tcpPort}},
                            {udpPort, int{one.udpPort}},    {protocol, int{one.isTcp}},
                            {connectionName, qt(one.name)}, {note, qt(one.note)}};
    return maps;
}

QVariantMap ProfilesModel::getNewEmptyProfile() const {
    return {
        {profileName, "NewProfile"},
        {address, ""},
        {versionAs, 4},
        {remotePort, 443},
        {localPort, 7500},
        {attemptsCount, 5},
        {waitInterval, 10},
        {timeToDisconnect, 0},
        {protocol, 1},
        {authenticationType, 0},
        {login, ""},
        {password, ""},
        {hasStoredPassword, false},
        {isPassword, false},
        {isDefault, false},
        {certificate, ""},
        {certificateIndex, ""},
        {keyStorageType, -1},
        {keyContainer, ""},
        {keyStoragePath, ""},
        {keyPassword, ""},
        {keyIndex, -1},
        {pin, ""},
        {connections, describe(newConnections_)},
    };
}
