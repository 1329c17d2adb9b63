// How keys, certificates and revocation lists are checked on the whole machine.
#pragma once

#include "core/settings/generalsettings.h"
#include "gui/models/settingproperty.h"

class GeneralSettingsModel : public QObject {
    Q_OBJECT

    SETTING(int, keysWarningExpirationDays, keysWarningExpirationDays, setKeysWarningExpirationDays,
            keys_warning_expiration_days, keysWarningExpirationDaysChanged)
    SETTING(int, certWarningExpirationDays, certWarningExpirationDays, setCertWarningExpirationDays,
            cert_warning_expiration_days, certWarningExpirationDaysChanged)
    SETTING(bool, certAskForAdding, certAskForAdding, setCertAskForAdding, cert_ask_for_adding,
            certAskForAddingChanged)
    Q_PROPERTY(bool certCheckAgainstCrl READ certCheckAgainstCrl WRITE setCertCheckAgainstCrl NOTIFY
                   certCheckAgainstCrlChanged)
    SETTING(int, crlAllowedExpirationDays, crlAllowedExpirationDays, setCrlAllowedExpirationDays,
            crl_allowed_expiration_days, crlAllowedExpirationDaysChanged)
    SETTING(bool, crlAutoUpdate, crlAutoUpdate, setCrlAutoUpdate, crl_auto_update,
            setCrlAutoUpdateChanged)
    SETTING(int, crlUpdatePeriod, crlUpdatePeriod, setCrlUpdatePeriod, crl_update_period,
            setCrlUpdatePeriodChanged)  // hours
    Q_PROPERTY(bool readOnly READ readOnly WRITE setReadOnly NOTIFY readOnlyModeChanged)

public:
    explicit GeneralSettingsModel(QObject* parent = nullptr);

    /// Reads the file.
    Q_INVOKABLE void refresh();

    bool certCheckAgainstCrl() const { return data_.cert_check_against_crl; }
    void setCertCheckAgainstCrl(bool check);
    bool readOnly() const { return readOnly_; }
    void setReadOnly(bool readOnly);

public slots:
    /// Has the service write it. 0, or the code of the failure, after which the properties are
    /// again those of the file.
    int onSave();

signals:
    void certCheckAgainstCrlChanged(bool check);
    void readOnlyModeChanged();

private:
    GeneralSettingsData data_;
    bool readOnly_;
};
