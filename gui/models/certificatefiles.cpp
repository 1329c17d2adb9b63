#include "gui/models/certificatefiles.h"

#include <QDir>
#include <QFileInfo>
#include <algorithm>

#include "core/users/safefile.h"

kvr::Certificates loadCertsFromFile(const QString& path) try {
    const std::string file = safefile::readRegularFile(path.toStdString());
    return kvr::readCertificates({file.begin(), file.end()});
} catch (const std::system_error&) {
    return {};
}

QStringList listCertificateFiles(const QString& folder) {
    return QDir(folder).entryList({"*.cer", "*.p7b"},
                                  QDir::Files | QDir::Readable | QDir::NoSymLinks, QDir::Unsorted);
}

kvr::Certificates findIssuersAmong(kvr::Certificates others, const crypto::x509Cert& certificate) {
    kvr::Certificates issuers;
    const crypto::x509Cert* subject = &certificate;
    for (;;) {
        const auto issuer = std::ranges::find_if(
            others, [&](const Certificate& other) { return subject->validateOn(*other); });
        if (issuer == others.end()) return issuers;
        issuers.splice(issuers.end(), others, issuer);
        subject = issuers.back().get();
    }
}

QString searchForRootCertificate(const QString& folder, const QString& except,
                                 const crypto::x509Cert& certificate) {
    const QString own = QFileInfo(except).canonicalFilePath();
    for (const QString& name : listCertificateFiles(folder)) {
        const QString path = folder + "/" + name;
        if (QFileInfo(path).canonicalFilePath() != own &&
            !findIssuersAmong(loadCertsFromFile(path), certificate).empty())
            return path;
    }
    return {};
}
