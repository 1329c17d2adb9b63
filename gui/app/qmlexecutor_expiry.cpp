// Warnings of certificates and private keys that have expired, or soon will.
#include <QDateTime>

#include "common/text.h"
#include "core/certs/certprocessor.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/texts.h"

void QmlExecutor::checkCertKeys(int wanted) {
    UserInterface::CertProcessor store(executor_, CertStorage::UserCerts);
    UserInterface::CertProcessor::InfoList certificates;
    store.fillInfoList(certificates);
    GeneralSettings settings;
    settings.loadConfig();
    const GeneralSettingsData limits = settings.getData();

    const QDateTime now = QDateTime::currentDateTime();
    const auto daysTo = [&](std::time_t end) {
        return now.daysTo(QDateTime::fromSecsSinceEpoch(end));
    };
    const auto warn = [](const QString& text, int type) {
        SystemTray::instance()->showMessage(text, type);
    };
    for (const auto& [index, certificate] : certificates) {
        if (wanted != -1 && wanted != index) continue;
        const QString name = qt(kvr::shownName(certificate.subject.commonName));

        const qint64 days = daysTo(certificate.validTo);
        if (days < 0)
            warn(tr("Certificate \"%1\" has been expired.").arg(name), SystemTray::Warning);
        else if (days <= limits.cert_warning_expiration_days)
            warn(tr("Certificate \"%1\" expires in %2 day(s).").arg(name, QString::number(days)),
                 SystemTray::Warning);

        long keyEnd = 0;
        const int result = store.checkCertPrivateKey(index, keyEnd);
        const qint64 keyDays = daysTo(keyEnd);
        if (result == kvr::result::keyExpired)
            warn(tr("Private key for certificate \"%1\" has been expired. Connection to RAS is "
                    "unavailable. Contact your system administrator.")
                     .arg(name),
                 SystemTray::Critical);
        else if (result == 0 && keyDays >= 0 && keyDays <= limits.keys_warning_expiration_days)
            warn(tr("%1 certificate private key expires in %2 day(s). You will not be able to "
                    "connect to Access Server / TLS Server / protected resources! Please contact "
                    "your system administrator.")
                     .arg(name, QString::number(keyDays)),
                 SystemTray::Warning);
    }
}
