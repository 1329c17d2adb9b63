// The proxy through which the whole machine reaches the outside. The properties follow its file, as
// other users may change it, too.
#pragma once

#include <QFileSystemWatcher>

#include "core/settings/proxysettings.h"
#include "gui/models/settingproperty.h"

class ProxySettingsModel : public QObject {
    Q_OBJECT

    SETTING(bool, useSystemProxy, getUseSystemProxy, setUseSystemProxy, get_proxy_from_system,
            useSystemProxyChanged)
    SETTING(bool, useExternalProxy, getUseExternalProxy, setUseExternalProxy, enabled,
            useExternalProxyChanged)
    SETTING(QString, proxyAddress, getProxyAddress, setProxyAddress, address, proxyAddressChanged)
    SETTING(unsigned int, proxyPort, getProxyPort, setProxyPort, port, proxyPortChanged)
    SETTING(QString, exceptions, getExceptions, setExceptions, exceptions, exceptionsChanged)
    Q_PROPERTY(bool useCurrentSessionCredentials READ getUseCurrentSessionCredentials WRITE
                   setUseCurrentSessionCredentials NOTIFY useCurrentSessionCredentialsChanged)
    SETTING(QString, proxyDomain, getProxyDomain, setProxyDomain, auth_domain, proxyDomainChanged)
    SETTING(QString, proxyLogin, getProxyLogin, setProxyLogin, auth_login, proxyLoginChanged)
    SETTING(QString, proxyPassword, getProxyPassword, setProxyPassword, auth_password,
            proxyPasswordChanged)
    Q_PROPERTY(
        int proxyAuthType READ getProxyAuthType WRITE setProxyAuthType NOTIFY proxyAuthTypeChanged)

public:
    enum ProxyAuthType { AUTOMATIC, NO_AUTHENTICATION, BASIC, NTLM, NEGOTIATE };
    Q_ENUM(ProxyAuthType)

    explicit ProxySettingsModel(QObject* parent = nullptr);

    /// Reads the file.
    Q_INVOKABLE void refresh();
    /// Has the service write it, if anything has been edited. 0, or the code of the failure.
    Q_INVOKABLE int save();
    Q_INVOKABLE bool resetProxyPassword();

    int getProxyAuthType() const;
    void setProxyAuthType(int type);
    bool getUseCurrentSessionCredentials() const { return data_.use_current_session_credentials; }
    void setUseCurrentSessionCredentials(bool use);

signals:
    void useCurrentSessionCredentialsChanged();
    void proxyAuthTypeChanged();

private:
    void watch();

    ProxySettingsData data_;
    ProxySettingsData stored_;
    bool damaged_ = false;  // the file: saving would lose what is in it
    QFileSystemWatcher watcher_;
};
