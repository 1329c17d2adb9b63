#include "gui/models/profilesmodel.h"

#include <algorithm>
#include <stdexcept>
#include <tuple>

#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/app/enums.h"
#include "gui/app/executor.h"
#include "gui/shared/texts.h"

namespace {

bool hasAddress(const ConnectionConfigStruct& connection) {
    return !connection.address.empty();
}

/// What the state of a profile depends on.
auto basisOf(const _Account& profile) {
    const ConnectionConfigStruct& own = profile.connection;
    const UserConfigStruct& user = profile.userConfig;
    return std::tuple(user.cert, user.authType, user.login.empty(), own.params.rasVersion,
                      hasAddress(own), std::ranges::any_of(profile.connections, hasAddress));
}

}  // namespace

ProfilesModel::ProfilesModel(QObject* parent)
    : QAbstractListModel(parent),
      storePath_(Personals(Executor::instance()->username, "").CfgPath()),
      refresher_("ProfilesModel", [this] { read(); }) {
    kvr::log::debug("ProfilesModel: Config path is \"%s\"") % storePath_;
    connect(Executor::instance(), &Executor::updateProfilesList, this, &ProfilesModel::refresh);
    for (const auto change : {&Executor::crlLoadingComplete, &Executor::updateCertificatesList})
        connect(Executor::instance(), change, this, &ProfilesModel::findStates);
    // Certificates and revocation lists run out while the program stands open.
    connect(Executor::instance(), &Executor::connectionFailed, this, &ProfilesModel::findStates);
    refresh();
}

int ProfilesModel::refresh() {
    refresher_();
    return 0;
}

void ProfilesModel::read() {
    const Config store(storePath_);
    KvrParamsStruct parameters;
    store.GetParams(parameters);
    std::list<_Account> profiles;
    store.ListAccounts(profiles);
    if (profiles.empty() && store.IsDamaged()) throw std::runtime_error("the store is damaged");
    UserInterface::CertProcessor::InfoList certificates;
    const bool areListed =
        UserInterface::CertProcessor(Executor::instance(), CertStorage::UserCerts)
            .fillInfoList(certificates) >= 0;

    beginResetModel();
    profiles_.assign(std::make_move_iterator(profiles.begin()),
                     std::make_move_iterator(profiles.end()));
    std::ranges::for_each(profiles_, listOwnAddress);
    if (areListed) certificates_ = {certificates.begin(), certificates.end()};
    const QString before = std::exchange(defaultProfile_, qt(parameters.defAccount));
    endResetModel();
    findStates();
    emit profilesChanged();
    if (initialized_ && defaultProfile_ != before) {
        emit defaultProfileChanged();
        emit defaultProfileIndexChanged();
    }
    initialized_ = true;
}

void ProfilesModel::findStates() {
    worker_.start(
        [profiles = profiles_](const auto& isWanted) {
            std::map<std::string, int> states;
            // Checking a certificate takes its time, and many profiles may share one.
            std::map<decltype(basisOf(profiles[0])), int> known;
            for (const _Account& profile : profiles) {
                if (!isWanted()) break;
                const auto [state, isNew] = known.try_emplace(basisOf(profile));
                if (isNew) state->second = Executor::instance()->getProfileStatus(profile);
                states[profile.name] = state->second;
            }
            return states;
        },
        [this](std::map<std::string, int> states) {
            if (states == states_) return;
            states_ = std::move(states);
            if (!profiles_.empty()) emit dataChanged(index(0), index(rowCount() - 1, 2));
            emit profilesChanged();
        });
}

int ProfilesModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(profiles_.size());
}

int ProfilesModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : 3;
}

QHash<int, QByteArray> ProfilesModel::roleNames() const {
    static const QHash<int, QByteArray> names = {{NameRole, "name"},
                                                 {AddressRole, "address"},
                                                 {StatusRole, "status"},
                                                 {IsDefaultRole, "isDefault"},
                                                 {CertificateDataRole, "certificateData"}};
    return names;
}

QVariant ProfilesModel::data(const QModelIndex& index, int role) const {
    const _Account* const shown = profile(index.row());
    if (!shown) return {};
    switch (role) {
        case NameRole:
            return qt(shown->name);
        case AddressRole: {
            QStringList addresses;
            for (const auto& connection : shown->connections) addresses << qt(connection.address);
            return addresses.join("; ");
        }
        case StatusRole: {
            const auto state = states_.find(shown->name);
            return state == states_.end() ? QString("")
                                          : qt(kvr::messages::profile_status(state->second));
        }
        case IsDefaultRole:
            return qt(shown->name) == defaultProfile_;
        case CertificateDataRole:
            return getCertificateInfo(*shown);
    }
    return {};
}

QString ProfilesModel::getCertificateInfo(const _Account& profile) const {
    if (profile.userConfig.authType != 0 || profile.userConfig.cert.empty()) return "";
    const int index = certificateOf(profile, "int");
    if (index < 0) return "";
    const auto known = certificates_.find(index);
    const auto properties =
        known == certificates_.end() ? UserInterface::CertProps() : known->second;
    const UserInterface::KvrDn &subject = properties.subject, &issuer = properties.issuer;
    QStringList fields;
    for (const std::string* field :
         {&subject.commonName, &subject.email, &subject.organization, &issuer.commonName,
          &issuer.country, &issuer.organization, &issuer.orgUnit})
        fields << qt(*field);
    return fields.join(";");
}

QString ProfilesModel::getProfileName(int row) const {
    const _Account* const found = profile(row);
    return found ? qt(found->name) : "";
}

int ProfilesModel::getProfileStatusByName(const QString& name) const {
    const auto state = states_.find(name.toStdString());
    if (state == states_.end()) return Enums::STATE_NOERROR;
    switch (state->second) {
        case kvr::result::certificateNotBound:
            return Enums::STATE_CERT_NOT_BOUND;
        case kvr::result::keyStorageNotOpened:
            return Enums::STATE_KEY_STORAGE_OPEN_FAIL;
        case kvr::result::keyStorageNotFound:
            return Enums::STATE_INVALID_KEY_PATH;
        case kvr::result::noLogin:
            return Enums::STATE_PROFILE_LOGIN_ERROR;
        case kvr::result::noAddress:
            return Enums::STATE_ADDRESS_ERROR;
        default:
            return state->second;
    }
}

int ProfilesModel::getDefaultProfileIndex() const {
    const auto found = std::ranges::find(profiles_, defaultProfile_.toStdString(), &_Account::name);
    return found == profiles_.end() ? -1 : static_cast<int>(found - profiles_.begin());
}

void ProfilesModel::showDefaultProfile(const QString& name) {
    if (name == defaultProfile_) return;
    defaultProfile_ = name;
    emit defaultProfileChanged();
}

void ProfilesModel::setCurrentProfile(int row) {
    newConnections_.clear();
    removedConnections_.clear();
    currentProfile_ = row;
}

void ProfilesModel::setProfileLocked(bool locked) {
    if (!locked)
        lock_.reset();
    else if (!lock_)
        lock_.emplace(refresher_);
}

_Account* ProfilesModel::profile(int row) {
    return row >= 0 && row < rowCount() ? &profiles_[static_cast<std::size_t>(row)] : nullptr;
}

const _Account* ProfilesModel::profile(int row) const {
    return const_cast<ProfilesModel*>(this)->profile(row);
}
