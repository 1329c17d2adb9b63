// The user's connection profiles.
//
// Rows are as the profile store had them at the last refresh; changes go to the store as commands.
// Screens see a profile as a map, whose keys are also properties of the model. An editor says which
// profile it opens (`currentProfile`), changes the addresses one by one, and gives everything else
// to set(), which saves all of it.
//
// Checking certificates takes its time. So the states of profiles follow a moment after their rows,
// with dataChanged() and profilesChanged(); until then a profile has the state it had before, or
// none.
#pragma once

#include <QAbstractListModel>
#include <QStringList>
#include <QVariantMap>
#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/certs/certprops.h"
#include "core/config/records.h"
#include "core/hub/parameters.h"
#include "gui/models/profilekeys.h"
#include "gui/models/refresher.h"
#include "gui/shared/worker.h"

class ProfilesModel : public QAbstractListModel, private ProfileKeys {
    Q_OBJECT

    Q_PROPERTY(QString defaultProfile READ defaultProfile WRITE showDefaultProfile NOTIFY
                   defaultProfileChanged)
    Q_PROPERTY(int defaultProfileIndex READ getDefaultProfileIndex NOTIFY
                   defaultProfileIndexChanged)                                  // -1: none
    Q_PROPERTY(int currentProfile READ currentProfile WRITE setCurrentProfile)  // -1: a new one
    /// While it is set, the rows stay as they are. What they missed follows.
    Q_PROPERTY(bool is_profile_locked READ isProfileLocked WRITE setProfileLocked)

    Q_PROPERTY(QString isDefault MEMBER isDefault CONSTANT)
    Q_PROPERTY(QString profile_name MEMBER profileName CONSTANT)
    Q_PROPERTY(QString profile_new_name MEMBER profileNewName CONSTANT)
    Q_PROPERTY(QString connection_name MEMBER connectionName CONSTANT)
    Q_PROPERTY(QString connections MEMBER connections CONSTANT)
    Q_PROPERTY(QString address_ras MEMBER address CONSTANT)
    Q_PROPERTY(QString version_as MEMBER versionAs CONSTANT)
    Q_PROPERTY(QString remote_port MEMBER remotePort CONSTANT)
    Q_PROPERTY(QString tcp_port MEMBER tcpPort CONSTANT)
    Q_PROPERTY(QString udp_port MEMBER udpPort CONSTANT)
    Q_PROPERTY(QString note MEMBER note CONSTANT)
    Q_PROPERTY(QString local_port MEMBER localPort CONSTANT)
    Q_PROPERTY(QString protocol MEMBER protocol CONSTANT)
    Q_PROPERTY(QString auth_type MEMBER authenticationType CONSTANT)
    Q_PROPERTY(QString login MEMBER login CONSTANT)
    Q_PROPERTY(QString password MEMBER password CONSTANT)
    Q_PROPERTY(QString certificate MEMBER certificate CONSTANT)
    Q_PROPERTY(QString certificate_index MEMBER certificateIndex CONSTANT)
    Q_PROPERTY(QString certificate_path MEMBER certificatePath CONSTANT)
    Q_PROPERTY(QString connect_try_count MEMBER attemptsCount CONSTANT)
    Q_PROPERTY(QString connect_interval MEMBER waitInterval CONSTANT)
    Q_PROPERTY(QString time_to_disconnect MEMBER timeToDisconnect CONSTANT)
    Q_PROPERTY(QString key_storage_type MEMBER keyStorageType CONSTANT)
    Q_PROPERTY(QString key_storage_path MEMBER keyStoragePath CONSTANT)
    Q_PROPERTY(QString key_storage_pin MEMBER pin CONSTANT)
    Q_PROPERTY(QString key_container MEMBER keyContainer CONSTANT)
    Q_PROPERTY(QString key_password MEMBER keyPassword CONSTANT)
    Q_PROPERTY(QString key_index MEMBER keyIndex CONSTANT)
    Q_PROPERTY(QString use_proxy MEMBER useProxyServer CONSTANT)
    Q_PROPERTY(QString proxy_server_address MEMBER proxyAddress CONSTANT)
    Q_PROPERTY(QString proxy_server_port MEMBER proxyPort CONSTANT)
    Q_PROPERTY(QString proxy_authentification MEMBER authentification CONSTANT)
    Q_PROPERTY(QString proxy_login MEMBER proxyLogin CONSTANT)
    Q_PROPERTY(QString proxy_password MEMBER proxyPassword CONSTANT)
    Q_PROPERTY(QString has_stored_password MEMBER hasStoredPassword CONSTANT)
    Q_PROPERTY(QString is_def_password MEMBER isPassword CONSTANT)
    Q_PROPERTY(QString def_password MEMBER defaultPassword CONSTANT)

public:
    enum ParametersRoles {
        IdRole = Qt::UserRole + 1,
        NameRole,
        AddressRole,
        StatusRole,
        IsDefaultRole,
        CertificateDataRole,  // of its subject CN;E;O and of its issuer CN;C;O;OU
    };
    Q_ENUM(ParametersRoles)

    explicit ProfilesModel(QObject* parent = nullptr);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QHash<int, QByteArray> roleNames() const override;

    Q_INVOKABLE int count() const { return rowCount(); }
    Q_INVOKABLE int refresh();
    Q_INVOKABLE QString getProfileName(int row) const;
    Q_INVOKABLE int getProfileStatusByName(const QString& name) const;  // Enums::ProfileState
    /// What renameProfile() tells when the name of a saved profile is taken.
    Q_INVOKABLE void setProfileName(const QString& proposal) { proposedName_ = proposal; }

    // --- One profile as a map (profilesmodel_map.cpp)

    /// With the row -1, what a new profile starts from. `keyContainer` and `keyStoragePath` are
    /// descriptions here: never give them back to set().
    Q_INVOKABLE QVariantMap get(int row, bool reloadFromFile = false);

    // --- Changes of the store (profilesmodel_save.cpp). showMessage() tells what fails.

    /// Saves a profile, and its addresses as they have been edited; a new one for the row -1.
    /// False: nothing is saved.
    Q_INVOKABLE bool set(int row, const QVariantMap& values);
    Q_INVOKABLE void append(const QVariantMap& values) { set(-1, values); }
    Q_INVOKABLE void remove(int row);
    /// Of one profile, the last of `count`; with the row count(), all that are stored.
    Q_INVOKABLE void removePasswords(int row, int count = 1);
    Q_INVOKABLE void setDefaultProfile(const QString& name, const QString& password = {},
                                       const QString& pin = {});
    Q_INVOKABLE void unsetDefaultProfile();
    Q_INVOKABLE bool checkNameIsFree(const QString& name) const;
    /// Of the row only, until the next refresh.
    Q_INVOKABLE bool setProperty(int row, const QString& property, const QVariant& value);

    // --- Addresses of the profile being edited, kept here until set()
    //     (profilesmodel_connections.cpp). Names that match nothing change nothing.

    Q_INVOKABLE void addConnection(int row, const QString& name, const QString& address,
                                   const QString& port, int isTcp, const QString& note);
    Q_INVOKABLE void setConnectionParams(int row, const QString& name, const QString& address,
                                         const QString& port, int isTcp, const QString& note);
    Q_INVOKABLE void removeConnection(int row, const QString& name);
    Q_INVOKABLE void upConnection(int row, int connection) { moveConnection(row, connection, -1); }
    Q_INVOKABLE void downConnection(int row, int connection) { moveConnection(row, connection, 1); }
    /// Name, address, port and note of each.
    QVariantList getConnections();

    QString defaultProfile() const { return defaultProfile_; }
    int getDefaultProfileIndex() const;
    int currentProfile() const { return currentProfile_; }
    void setCurrentProfile(int row);
    bool isProfileLocked() const { return lock_.has_value(); }
    void setProfileLocked(bool locked);

signals:
    void profilesChanged();
    void defaultProfileChanged();
    void showMessage(QString messageTitle, QString message);
    void defaultProfileIndexChanged();
    void renameProfile(QString oldName);

private:
    using Connections = std::list<ConnectionConfigStruct>;

    /// Null for a row outside the list.
    _Account* profile(int row);
    const _Account* profile(int row) const;
    void read();
    void findStates();
    void showDefaultProfile(const QString& name);
    QString getCertificateInfo(const _Account& profile) const;

    /// The index of the profile's certificate in its store, or -1. `kind` is for the log.
    static int certificateOf(const _Account& profile, const char* kind);
    QVariantMap getNewEmptyProfile() const;
    QVariantMap describe(const _Account& profile) const;
    static QVariantList describe(const Connections& connections);
    static void getKeyInfo(int certificate, QVariantMap& values);

    static void fill(UserInterface::ParameterBag& bag, const QVariantMap& values);
    /// Why a command of the hub hasn't changed the store.
    QString failure(int result) const;
    void removeConnections(const std::string& profile, const QStringList& names);
    void saveConnections(const std::string& profile, Connections connections);
    bool triesAgain(const std::string& address, int result) const;
    void chooseDefaultProfile(const QString& name, UserInterface::ParameterBag& bag);

    static void listOwnAddress(_Account& profile);
    Connections* connectionsOf(int row);
    void moveConnection(int row, int connection, int by);

    const std::string storePath_;
    std::vector<_Account> profiles_;
    std::map<std::string, int> states_;                     // codes, by name
    std::map<int, UserInterface::CertProps> certificates_;  // the user's, by index in their store
    QString defaultProfile_;
    QString proposedName_;

    // The editing
    int currentProfile_ = -1;
    Connections newConnections_;      // of a new profile
    QStringList removedConnections_;  // of a stored one: their names
    bool saving_ = false;

    Refresher refresher_;
    std::optional<Refresher::Hold> lock_;
    bool initialized_ = false;
    Worker worker_;
};
