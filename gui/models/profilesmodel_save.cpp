// What changes the profile store.
#include <QScopedValueRollback>
#include <algorithm>
#include <map>
#include <set>

#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/models/profilesmodel.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using UserInterface::ParameterBag, UserInterface::ParameterType;

namespace {

/// What the hub answers when a command throws, as the profile store does when it fails.
constexpr int thrown = -4;

/// Fills a bag from a map. A value that the map lacks counts as empty or 0.
class Parameters {
public:
    Parameters(const QVariantMap& values, ParameterBag& bag) : values_(values), bag_(bag) {}

    bool has(const QString& key) const { return values_.contains(key); }
    void text(ParameterType id, const QString& key) {
        bag_.appendStringParameter(id, plain(values_.value(key).toByteArray()));
    }
    void number(ParameterType id, const QString& key) {
        bag_.numbers.push_back({id, static_cast<int>(values_.value(key).toUInt())});
    }
    void textIf(ParameterType id, const QString& key) {
        if (has(key)) text(id, key);
    }
    void numberIf(ParameterType id, const QString& key) {
        if (has(key)) number(id, key);
    }

private:
    const QVariantMap& values_;
    ParameterBag& bag_;
};

std::string freeName(const std::string& name, const std::set<std::string>& taken) {
    for (int number = 2;; ++number)
        if (const auto other = name + " " + std::to_string(number); !taken.contains(other))
            return other;
}

}  // namespace

void ProfilesModel::fill(ParameterBag& bag, const QVariantMap& values) {
    Parameters from(values, bag);
    from.textIf(Param::NewName, profileNewName);
    from.textIf(Param::Server, address);

    from.numberIf(Param::AuthType, authenticationType);
    const bool hasLogin = values.value(authenticationType).toInt() == 1;
    if (hasLogin && from.has(login)) {
        from.text(Param::Login, login);
        if (from.has(password)) {
            from.text(Param::LoginPassword, password);
            bag.numbers.push_back({Param::StorePassword, 1});
        }
    }
    if (!hasLogin && from.has(authenticationType)) {
        if (const QString file = localPath(values.value(certificatePath).toString());
            !file.isEmpty())
            bag.appendStringParameter(Param::CertPath, file.toStdString());
        from.textIf(Param::CertIndex, certificateIndex);
        if (from.has(certificateIndex) && from.has(keyIndex)) {
            from.number(Param::KeyStorageType, keyStorageType);
            from.text(Param::KeyStoragePath, keyStoragePath);
            from.text(Param::KeyName, keyContainer);
            from.number(Param::KeyIndex, keyIndex);
            from.text(Param::KeyPassword, keyPassword);
            from.text(Param::Pin, pin);
            bag.numbers.push_back({Param::CopyKey, 1});
        }
    }

    from.numberIf(Param::Protocol, protocol);
    for (const auto& [id, key] :
         {std::pair(Param::ServerPort, &remotePort), std::pair(Param::LocalPort, &localPort)})
        if (from.has(*key))
            bag.numbers.push_back({id, static_cast<std::uint16_t>(values.value(*key).toUInt())});
    bag.numbers.push_back({Param::ReconnectOnLoss, 1});
    from.numberIf(Param::ConnectTryCount, attemptsCount);
    from.numberIf(Param::ConnectTryInterval, waitInterval);
    from.numberIf(Param::RasVersion, versionAs);
    from.numberIf(Param::DisconnectOnTimeout, timeToDisconnect);

    // A map that does not speak of a proxy means none.
    const QVariantMap none;
    const bool hasProxy = values.value(useProxyServer).toBool();
    const bool isAnonymous = values.value(authentification) == "noauth";
    Parameters proxy(hasProxy ? values : none, bag);
    Parameters credentials(hasProxy && !isAnonymous ? values : none, bag);
    proxy.text(Param::ProxyAddress, proxyAddress);
    proxy.number(Param::ProxyPort, proxyPort);
    proxy.text(Param::ProxyAuthType, authentification);
    credentials.text(Param::ProxyLogin, proxyLogin);
    credentials.text(Param::ProxyPassword, proxyPassword);
}

bool ProfilesModel::set(int row, const QVariantMap& values) {
    const QString title = tr("Profile saving");
    const _Account* const stored = profile(row);
    const std::string oldName =
        stored ? stored->name : values.value(profileName).toString().toStdString();
    if (row >= count() || oldName.empty()) {
        emit showMessage(title, tr("Cannot save profile"));
        return false;
    }
    if (saving_) return false;  // the second click on the same button
    const QScopedValueRollback<bool> saving(saving_, true);

    // Commands let events run: from here on nothing comes from the rows.
    const Refresher::Hold hold(refresher_);
    const Connections addresses = stored ? stored->connections : newConnections_;
    const QStringList removed = stored ? removedConnections_ : QStringList();

    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::Name, oldName);
    bag.appendStringParameter(Param::User, Executor::instance()->username);
    fill(bag, values);
    const int result =
        Executor::instance()->run(stored ? Command::ModifyProfile : Command::AddProfile, bag);
    if (result == kvr::result::alreadyExists) {
        emit renameProfile(proposedName_);
        return false;
    }
    if (result < 0) {
        emit showMessage(title, failure(result));
        return false;
    }

    const std::string newName = values.value(profileNewName).toString().toStdString();
    const std::string& name = newName.empty() ? oldName : newName;
    removeConnections(name, removed);
    saveConnections(name, addresses);
    removedConnections_.clear();
    if (qt(oldName) == defaultProfile_) defaultProfile_ = qt(name);  // it's the same one
    SystemTray::instance()->showMessage(
        title, stored ? kvr::messages::account_modified() : kvr::messages::account_registered(),
        SystemTray::Information, false);
    refresh();
    return true;
}

QString ProfilesModel::failure(int result) const {
    if (result != thrown) return qt(kvr::messages::titled_error_string(result));
    return QmlExecutor::tr("The disk is full, or this file is damaged or write-protected:\n\n%1")
        .arg(qt(storePath_));
}

void ProfilesModel::removeConnections(const std::string& profile, const QStringList& names) {
    for (const QString& name : names) {
        ParameterBag bag;
        bag.appendStringParameter(Param::Profile, profile);
        bag.appendStringParameter(Param::Name, name.toStdString());
        // One that was added in the same editing has never been stored.
        const int result = Executor::instance()->run(Command::DeleteConnection, bag);
        if (result != 0 && result != kvr::result::connectionNotFound)
            emit showMessage(tr("Profile saving"), qt(kvr::messages::error_string(result)));
    }
}

/// Stores the addresses one by one, each in its place. None is ever missing in between, whatever
/// happens to the program.
void ProfilesModel::saveConnections(const std::string& profile, Connections connections) {
    // Commands tell addresses apart by their names. Namesakes that are stored already are replaced
    // by others with names of their own.
    _Account stored(profile);
    std::map<std::string, int> uses;
    std::set<std::string> taken;
    if (Config(storePath_).GetAccount(stored) == 0)
        for (const auto& one : stored.connections) ++uses[one.name];
    for (const auto& [name, count] : uses) taken.insert(name);
    for (const auto& one : connections) taken.insert(one.name);
    std::set<std::string> given;
    QStringList replaced;
    for (const auto& [name, count] : uses)
        for (int i = 0; count > 1 && i < count; ++i) replaced << qt(name);
    for (ConnectionConfigStruct& one : connections) {
        if (uses[one.name] > 1 || !given.insert(one.name).second)
            one.name = *taken.insert(freeName(one.name, taken)).first;
    }

    int position = 0;
    bool areStored = true;
    for (const ConnectionConfigStruct& one : connections) {
        ParameterBag bag;
        bag.appendStringParameter(Param::Profile, profile);
        bag.appendStringParameter(Param::Server, one.address);
        bag.appendStringParameter(Param::Name, one.name);
        bag.numbers = {{Param::TcpPort, one.tcpPort},
                       {Param::UdpPort, one.udpPort},
                       {Param::Protocol, one.isTcp},
                       {Param::Position, ++position},
                       {Param::ProxyPort, one.proxy.port}};
        bag.appendStringParameter(Param::Note, one.note);
        // Stored addresses keep their proxies. Those that get another name take theirs along.
        bag.appendStringParameter(Param::ProxyAddress, one.proxy.address);
        bag.appendStringParameter(Param::ProxyAuthType, one.proxy.auth);
        bag.appendStringParameter(Param::ProxyLogin, one.proxy.login);
        bag.appendStringParameter(Param::ProxyPassword, one.proxy.password);
        int result;
        do {
            result = Executor::instance()->run(Command::AddConnection, bag);
            if (result == kvr::result::alreadyExists)
                result = Executor::instance()->run(Command::ModifyConnection, bag);
        } while (result < 0 && triesAgain(one.address, result));
        if (result >= 0) continue;
        areStored = false;
        emit showMessage(tr("Profile saving"), QString("%1 \"%2\": %3")
                                                   .arg(QObject::tr("Connection"), qt(one.name),
                                                        qt(kvr::messages::error_string(result))));
    }
    if (areStored) removeConnections(profile, replaced);
}

/// The profile is stored already, so its form closes, and an address that isn't would have to be
/// typed again. Another program may have begun a command between two of them.
bool ProfilesModel::triesAgain(const std::string& address, int result) const {
    if (result != kvr::result::busy && result != kvr::result::stillConnecting && result != thrown)
        return false;
    const QString question = tr("The address %1 has not been saved.\n\n%2\n\nTry again?")
                                 .arg(qt(address), failure(result));
    return Executor::instance()->askYesNo(question.toStdString(), false) == 1;
}

void ProfilesModel::remove(int row) {
    const QString title = tr("Profile deleting");
    const _Account* const chosen = profile(row);
    if (!chosen) {
        kvr::log::debug("Cannot remove profile: Invalid profile index");
        emit showMessage(title, tr("Invalid profile index"));
        return;
    }
    const Refresher::Hold hold(refresher_);
    const std::string name = chosen->name;
    ParameterBag bag;
    bag.appendStringParameter(Param::Name, name);
    bag.appendStringParameter(Param::User, Executor::instance()->username);
    const int result = Executor::instance()->run(Command::DeleteProfile, bag);
    if (result != 0) {
        emit showMessage(title, failure(result));
        return;
    }
    const auto found = std::ranges::find(profiles_, name, &_Account::name);
    if (found != profiles_.end()) {
        const int place = static_cast<int>(found - profiles_.begin());
        beginRemoveRows({}, place, place);
        profiles_.erase(found);
        endRemoveRows();
    }
    const bool wasDefault = qt(name) == defaultProfile_;
    if (wasDefault) defaultProfile_.clear();
    emit profilesChanged();
    if (wasDefault) {
        emit defaultProfileChanged();
        emit defaultProfileIndexChanged();
    }
    emit showMessage(title, tr("Profile has been deleted"));
}

void ProfilesModel::removePasswords(int row, int count) {
    const bool all = row == rowCount();
    if (!all && (count < 1 || row < 0 || count > rowCount() - row)) return;
    ParameterBag bag;
    if (!all) {
        bag.appendStringParameter(Param::Name, profile(row + count - 1)->name);
        bag.appendStringParameter(Param::User, Executor::instance()->username);
    }
    const int result = Executor::instance()->run(
        all ? Command::DeleteAllPasswords : Command::DeletePasswords, bag);
    if (result != 0) {
        emit showMessage(all ? tr("Failed to delete passwords") : tr("Failed to delete password"),
                         qt(kvr::messages::titled_error_string(result)));
        return;
    }
    refresh();
    emit showMessage(tr("Success"), all ? tr("Deleting passwords has been successfully done")
                                        : tr("Deleting password has been successfully done"));
}

void ProfilesModel::setDefaultProfile(const QString& name, const QString& password,
                                      const QString& pin) {
    if (name == defaultProfile_) return;
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::Name, name.toStdString());
    bag.appendStringParameter(Param::Password, plain(password));
    bag.appendStringParameter(Param::KeyPassword, plain(password));
    bag.appendStringParameter(Param::Pin, plain(pin));
    chooseDefaultProfile(name, bag);
}

void ProfilesModel::unsetDefaultProfile() {
    if (defaultProfile_.isEmpty()) return;
    ParameterBag bag;
    for (const ParameterType id : {Param::Name, Param::Password, Param::Pin})
        bag.appendStringParameter(id, "");
    chooseDefaultProfile("", bag);
}

void ProfilesModel::chooseDefaultProfile(const QString& name, ParameterBag& bag) {
    const int result = Executor::instance()->run(Command::SetParameters, bag);
    if (result < 0) {
        emit showMessage(tr("Default profile"), qt(kvr::messages::error_string(result)));
        return;
    }
    defaultProfile_ = name;
    // A reset would deselect the profile.
    if (!profiles_.empty()) emit dataChanged(index(0), index(rowCount() - 1), {IsDefaultRole});
    emit defaultProfileChanged();
    emit defaultProfileIndexChanged();
}

bool ProfilesModel::checkNameIsFree(const QString& name) const {
    return std::ranges::find(profiles_, name.toStdString(), &_Account::name) == profiles_.end();
}

bool ProfilesModel::setProperty(int row, const QString& property, const QVariant& value) {
    _Account* const changed = profile(row);
    if (!changed) return false;
    const std::string text = value.toString().toStdString();
    _session_params& params = changed->connection.params;
    const unsigned int number = value.toUInt();
    if (property == profileName) {
        changed->name = text;
    } else if (property == address) {
        changed->connection.address = text;
    } else if (property == versionAs) {
        params.rasVersion = number;
    } else if (property == remotePort) {
        params.serverPort = static_cast<std::uint16_t>(number);
    } else if (property == localPort) {
        params.localPort = static_cast<std::uint16_t>(number);
    } else if (property == attemptsCount) {
        params.connectTryCount = number;
    } else if (property == authenticationType && number <= 1) {
        changed->userConfig.authType = number;
    } else if (property == login) {
        changed->userConfig.login = text;
    } else {
        return false;
    }
    return true;
}

bool ProfilesModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    if (role != NameRole || !setProperty(index.row(), profileName, value)) return false;
    emit dataChanged(index, index);
    return true;
}
