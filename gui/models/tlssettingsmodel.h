// Settings of the client for TLS gateways, which are the whole machine's.
#pragma once

#include "core/settings/globalsettings.h"
#include "gui/models/settingproperty.h"

class TlsSettingsModel : public QObject {
    Q_OBJECT

    SETTING(QString, defaultCertificateSubject, getDefaultCertificateSubject,
            setDefaultCertificateSubject, default_certificate_subject,
            defaultCertificateSubjectChanged)
    SETTING(QString, defaultCertificateSerial, getDefaultCertificateSerial,
            setDefaultCertificateSerial, default_certificate_serial,
            defaultCertificateSerialChanged)
    SETTING(bool, useNontransparentProxy, getUseNontransparentProxy, setUseNontransparentProxy,
            use_nontransparent_proxy, useNontransparentProxyChanged)
    SETTING(unsigned int, port, getPort, setPort, port, portChanged)
    SETTING(bool, selfTest, getSelfTest, setSelfTest, self_test, selfTestChanged)
    SETTING(bool, tunneledApplications, getTunneledApplications, setTunneledApplications,
            tunneled_applications, tunneledApplicationsChanged)
    SETTING(bool, notifyLaunch, getNotifyLaunch, setNotifyLaunch, notify_launch,
            notifyLaunchChanged)
    SETTING(bool, validateCertificate, getValidateCertificate, setValidateCertificate,
            validate_certificate, validateCertificateChanged)
    SETTING(bool, autoUpdate, getAutoUpdate, setAutoUpdate, auto_update, autoUpdateChanged)
    SETTING(unsigned int, checkUpdatePeriod, getCheckUpdatePeriod, setCheckUpdatePeriod,
            check_update_period, checkUpdatePeriodChanged)
    SETTING(unsigned int, timeoutConnection, getTimeoutConnection, setTimeoutConnection,
            timeout_connection, timeoutConnectionChanged)
    Q_PROPERTY(int protocolVersion READ getProtocolVersion WRITE setProtocolVersion NOTIFY
                   protocolVersionChanged)
    SETTING(bool, setCipherParams, getSetCipherParams, setCipherParams, set_cipher_params,
            setCipherParamsChanged)
    SETTING(bool, useMagma, getUseMagma, setUseMagma, use_magma, useMagmaChanged)
    SETTING(bool, useGrasshopper, getUseGrasshopper, setUseGrasshopper, use_grasshopper,
            useGrasshopperChanged)
    SETTING(bool, simpleMode, getSimpleMode, setSimpleMode, simple_mode, simpleModeChanged)
    Q_PROPERTY(bool readOnly READ getReadOnly WRITE setReadOnly NOTIFY readOnlyModeChanged)

public:
    enum ProtocolVersion { TLS1_0, TLS1_2, TLS1_0_OR_1_2 };
    Q_ENUM(ProtocolVersion)

    explicit TlsSettingsModel(QObject* parent = nullptr);

    /// Reads the file.
    Q_INVOKABLE void refresh();
    /// Has the service write it. 0, or the code of the failure.
    Q_INVOKABLE int save();

    int getProtocolVersion() const { return protocolVersion_; }
    void setProtocolVersion(int version);
    bool getReadOnly() const { return readOnly_; }
    void setReadOnly(bool readOnly);

signals:
    void protocolVersionChanged();
    void readOnlyModeChanged();

private:
    GlobalSettingsData data_;
    int protocolVersion_ = TLS1_0_OR_1_2;
    bool readOnly_;
};
