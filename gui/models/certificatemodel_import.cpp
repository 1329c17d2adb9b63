// Certificates from files, and the authorities that they need.
#include <openssl/x509v3.h>

#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <algorithm>

#include "common/text.h"
#include "core/certs/certificateviewer.h"
#include "core/log/log.h"
#include "core/messages/messages.h"
#include "gui/app/executor.h"
#include "gui/models/certificatemodel.h"
#include "gui/shared/eventloop.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"
#include "k4proto/import/profile.h"

namespace Param = UserInterface::Param;

void CertificateModel::append(const QString& fileName) {
    const QString path = localPath(fileName);
    kvr::log::info("Import certificate from \"%s\"") % path.toStdString();
    const int index = importFile(static_cast<CertStorage::CertType>(type_), path);
    if (index < 0) return tell(qt(kvr::messages::error_string(index)));
    announceChange();
    emit certificateSuccessfullyAdded();
    finishImport(path, index, tr("Certificate successfuly imported"));
}

int CertificateModel::importFile(CertStorage::CertType store, const QString& path) {
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::CertPath, path.toStdString());
    bag.appendStringParameter(Param::CertKind, kindName(store));
    return Executor::instance()->run(UserInterface::Command::AddCertificate, bag);
}

void CertificateModel::finishImport(const QString& path, int index, const QString& success) {
    if (const Certificate incomplete = findIncomplete(path, index))
        askUserToProvideRootCertificate(path, incomplete);
    else
        tell(success);
}

/// The imported certificate whose authorities are not all known; null when they are.
Certificate CertificateModel::findIncomplete(const QString& path, int index) const {
    kvr::Certificates imported;
    if (type_ == CA) {  // the service stores these, and does not tell where
        imported = loadCertsFromFile(path);
        imported.remove_if([](const Certificate& each) { return !each->isCA(); });
    } else {
        const std::unique_ptr<CertStorage> store(CertStorage::Open(
            Executor::instance()->username, static_cast<CertStorage::CertType>(type_)));
        SecContainer bytes;
        if (store && store->getContainer(bytes, index) == 0)
            imported = kvr::readCertificates(kvr::toVector(bytes));
        // A bundle would have brought them along.
        if (path.endsWith(".p7b", Qt::CaseInsensitive))
            imported.remove_if([](const Certificate& each) { return each->isSelfSigned(); });
    }
    const auto found = std::ranges::find_if_not(
        imported, [this](const Certificate& each) { return isRootCertInstalled(each); });
    return found == imported.end() ? nullptr : *found;
}

bool CertificateModel::isRootCertInstalled(const Certificate& certificate) const {
    return !UserInterface::CertProcessor(Executor::instance(), CertStorage::CaCerts)
                .getRootForCert(certificate->getDer())
                .empty();
}

/// Of the certificate and the authorities above it, the last one that is known. Its issuer is what
/// is missing.
Certificate CertificateModel::findLastKnown(const Certificate& certificate) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open("", CertStorage::CaCerts));
    std::list<int> indexes;
    if (store) store->List(indexes);
    kvr::Certificates authorities;
    for (const int index : indexes)
        if (SecContainer bytes; store->getContainer(bytes, index) == 0)
            authorities.splice(authorities.end(), kvr::readCertificates(kvr::toVector(bytes)));
    const auto known = findIssuersAmong(std::move(authorities), *certificate);
    return known.empty() ? certificate : known.back();
}

/// The machine trusts no authority unless the user says so, not even one that the imported file
/// holds. Several files may be needed until the chain reaches its root.
void CertificateModel::askUserToProvideRootCertificate(const QString& path,
                                                       const Certificate& certificate) {
    if (question_) return;  // of another import; that one comes first
    for (Certificate last;;) {
        const Certificate known = findLastKnown(certificate);
        if (last && last->getDer() == known->getDer()) return;  // the last file was of no use
        last = known;
        const auto& issuer = UserInterface::CertProps(*known).issuer;
        const QString authority = qt(kvr::shownName(
            issuer.commonName.empty() ? formatDn(issuer).toStdString() : issuer.commonName));
        const auto holdsIssuer = [&](const QString& file) {
            return !findIssuersAmong(loadCertsFromFile(file), *known).empty();
        };

        QString proposal;
        Executor::instance()->run([&] {
            const bool isBundle = loadCertsFromFile(path).size() > 1;
            proposal =
                isBundle && holdsIssuer(path)
                    ? path
                    : searchForRootCertificate(QFileInfo(path).canonicalPath(), path, *known);
            return 0;
        });
        QString file = ask([&] {
            proposal.isEmpty() ? emit signalRequestRootPath(authority)
                               : emit signalRequestLoadFoundRoot(proposal, authority);
        });
        while (!file.isEmpty() && !holdsIssuer(file))
            file = ask([&] { emit signalWrongRootPath(authority); });
        if (file.isEmpty()) return;

        const int result = importFile(CertStorage::CaCerts, file);
        if (result < 0) return tell(qt(kvr::messages::error_string(result)));
        tell(tr("Root certificate successfuly imported"));
        announceChange();
        emit certificateSuccessfullyAdded();
        if (isRootCertInstalled(certificate)) return;
    }
}

/// Answers a file, or nothing when the user has none to offer or ends the program.
QString CertificateModel::ask(const std::function<void()>& question) {
    EventLoop loop;
    const QScopedValueRollback<QEventLoop*> open(question_, &loop);
    answer_.reset();
    question();
    if (!answer_) loop.exec();
    return answer_.value_or("");
}

void CertificateModel::answer(const QString& file) {
    if (!question_) return;
    answer_ = localPath(file);
    question_->quit();
}

QList<QString> CertificateModel::searchForUserCertsInDir(const QString& folder) const {
    const QString path = localPath(folder);
    QStringList names = listCertificateFiles(path);
    const auto isUsers = [](const Certificate& certificate) {
        const CertificateViewer viewer(certificate->getDer());
        return viewer.hasPurpose(X509_PURPOSE_SSL_CLIENT) && !viewer.isCA();
    };
    names.erase(std::remove_if(names.begin(), names.end(),
                               [&](const QString& name) {
                                   return std::ranges::none_of(loadCertsFromFile(path + "/" + name),
                                                               isUsers);
                               }),
                names.end());
    return names;
}

QList<QString> CertificateModel::searchForTopSecretKeys(const QString& folder) const {
    constexpr int longest = 312, files = 10;
    QList<QString> names;
    QDirIterator entries(localPath(folder), QDir::Files | QDir::Readable | QDir::NoSymLinks);
    for (int i = 0; i < files && entries.hasNext(); ++i) {
        QFile file(entries.next());
        if (!file.open(QIODevice::ReadOnly)) continue;
        const QByteArray start = file.read(longest);
        if (k4proto::profile::validateTopSecretKey({start.begin(), start.end()}))
            names << entries.fileName();
    }
    return names;
}
