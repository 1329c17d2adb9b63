#include "gui/models/cdpmodel.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QTimer>
#include <map>

#include "core/certs/certprocessor.h"
#include "core/certs/crlmanager.h"
#include "core/certs/encoding.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/models/certificatemodel.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using UserInterface::CertProcessor, UserInterface::CertProps;

namespace {

std::string lowerCase(std::string text) {
    for (char& letter : text)
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    return text;
}

/// What is known of the points, by their addresses in lower case.
struct Entry {
    CertProps properties;  // of the list, else of the certificate that names the point
    bool hasList;
};
using Entries = std::map<std::string, Entry>;

void getCdpListFromCerts(const std::string& user, CertStorage::CertType type,
                         const CertProcessor::InfoList& lists, Entries& entries) {
    const auto findNewest = [&](const UserInterface::KvrDn& issuer) {
        const CertProps* newest = nullptr;
        for (const auto& [index, list] : lists)
            if (list.issuer == issuer && (!newest || list.validFrom > newest->validFrom))
                newest = &list;
        return newest;
    };
    const std::unique_ptr<CertStorage> store(CertStorage::Open(user, type));
    std::list<int> indexes;
    if (store) store->List(indexes);
    for (const int index : indexes) {
        SecContainer bytes;
        if (store->getContainer(bytes, index) != 0) continue;
        for (const auto& certificate : kvr::readCertificates(kvr::toVector(bytes))) {
            const CertProps properties(*certificate);
            const CertProps* const list = findNewest(properties.issuer);
            for (const std::string& url : certificate->getCRLDistributionPoints())
                entries[lowerCase(url)] = {list ? *list : properties, list != nullptr};
        }
    }
}

/// Lists remember where they were downloaded.
void getCdpListFromCrls(const CertProcessor::InfoList& lists, Entries& entries) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open("", CertStorage::Crls));
    for (const auto& [index, list] : lists) {
        CertMetadata metadata;
        if (!store || store->GetMeta(metadata, index) != 0) continue;
        for (const auto& [type, url] : metadata.records)
            if (type == CertMetadata::Url && !url.empty())
                entries[lowerCase({url.begin(), url.end()})] = {list, true};
    }
}

}  // namespace

CdpModel::CdpModel(QObject* parent) : QAbstractTableModel(parent) {
    connect(Executor::instance(), &Executor::crlLoadingComplete, this,
            &CdpModel::onCrlLoadingComplete);
    QTimer::singleShot(0, this, [this] { read(); });
}

void CdpModel::refresh() {
    setLoading(false);
    read();
}

void CdpModel::read() {
    worker_.start([owner = Context(*Executor::instance())] { return findPoints(owner); },
                  [this](Points points) {
                      beginResetModel();
                      points_ = std::move(points);
                      endResetModel();
                  });
}

CdpModel::Points CdpModel::findPoints(Context owner) {
    const auto lists = CertProcessor::getCrlInfoList();
    Entries entries;
    for (const auto type : {CertStorage::UserCerts, CertStorage::ServerCerts, CertStorage::CaCerts})
        getCdpListFromCerts(owner.username, type, lists, entries);
    getCdpListFromCrls(lists, entries);  // tells more about its point than certificates do

    std::map<std::string, Point> points;
    for (const std::string& url : CrlManager::loadUserCdps()) {
        const auto [place, isNew] = points.try_emplace(lowerCase(url));
        if (isNew) place->second = {url, true, {}, kvr::result::crlNotFound};
    }
    for (const std::string& url : CrlManager::loadAllCdps(Personals::Users(false))) {
        const auto [place, isNew] = points.try_emplace(lowerCase(url));
        if (isNew) place->second = {place->first, false, {}, kvr::result::crlNotFound};
    }
    CertProcessor processor(&owner, CertStorage::Crls);
    Points rows;
    for (auto& [key, point] : points) {
        if (const auto entry = entries.find(key); entry != entries.end()) {
            point.properties = entry->second.properties;
            if (entry->second.hasList) point.status = processor.getCrlStatus(*point.properties);
        }
        rows.push_back(std::move(point));
    }
    return rows;
}

int CdpModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(points_.size());
}

int CdpModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : 1;
}

QHash<int, QByteArray> CdpModel::roleNames() const {
    static const QHash<int, QByteArray> names = {{TableDataRole, "tabledata"},
                                                 {Producer, "producer"},
                                                 {Issuer, "issuer"},
                                                 {Url, "url"},
                                                 {StatusCRL, "statusCRL"}};
    return names;
}

QVariant CdpModel::data(const QModelIndex& index, int role) const {
    const Point* const shown = point(index.row());
    if (!shown) {
        kvr::log::debug("CdpModel::%s: Invalid model index") % __func__;
        return {};
    }
    switch (role) {
        case Producer:
            return shown->isAdded ? 0 : 1;
        case Issuer:
            return shown->properties ? CertificateModel::formatDn(shown->properties->issuer)
                                     : tr("Not specified");
        case Url:
            return qt(shown->url);
        case StatusCRL:
            return crlLoading_ ? tr("Loading...") : qt(kvr::messages::crl_status(shown->status));
    }
    return {};
}

const CdpModel::Point* CdpModel::point(int row) const {
    return row >= 0 && row < rowCount() ? &points_[static_cast<std::size_t>(row)] : nullptr;
}

QString CdpModel::get(int row) const {
    const Point* const chosen = point(row);
    return chosen ? qt(chosen->url) : "";
}

bool CdpModel::isUserAddedCdp(int row) const {
    const Point* const chosen = point(row);
    return chosen && chosen->isAdded;
}

bool CdpModel::isCdpAlreadyAdded(const QString& url) const {
    const std::string wanted = url.toLower().toStdString();
    return std::ranges::any_of(points_,
                               [&](const Point& each) { return lowerCase(each.url) == wanted; });
}

int CdpModel::getCrlStatusForCdp(int row) const {
    const Point* const chosen = point(row);
    if (!chosen) kvr::log::debug("CdpModel::%s: Invalid model index %d") % __func__ % row;
    return chosen ? chosen->status : -1;
}

QVariantMap CdpModel::getCrlForCdp(int row) const {
    const Point* const chosen = point(row);
    if (!chosen) kvr::log::debug("CdpModel::%s: Invalid model index") % __func__;
    if (!chosen || chosen->status == kvr::result::crlNotFound) return {};
    return {{"cdp", qt(chosen->url)},
            {"issuer", CertificateModel::formatDn(chosen->properties->issuer)},
            {"lastUpdate", CertificateModel::formatDate(chosen->properties->validFrom)},
            {"nextUpdate", CertificateModel::formatDate(chosen->properties->validTo)}};
}

int CdpModel::change(int command, const std::vector<std::string>& urls, const QString& title) {
    UserInterface::ParameterBag bag;
    for (const std::string& url : urls) bag.appendStringParameter(Param::CdpUrl, url);
    const int result = Executor::instance()->run(command, bag);
    if (result < 0) emit showMessage(title, qt(kvr::messages::titled_error_string(result)));
    return result;
}

void CdpModel::addCdpUrl(const QString& url) {
    if (change(Command::AppendCdps, {url.toStdString()}, tr("Adding CDP url")) < 0) return;
    updateCrls();
    read();
}

void CdpModel::set(int row, const QString& url) {
    const Point* const chosen = point(row);
    if (chosen &&
        change(Command::ModifyCdps, {chosen->url, url.toStdString()}, tr("Editing CDP url")) >= 0) {
        updateCrls();
        read();
    }
}

void CdpModel::remove(int row) {
    const Point* const chosen = point(row);
    if (chosen && change(Command::RemoveCdps, {chosen->url}, "Remove CDP") >= 0) read();
}

int CdpModel::updateCrls() {
    const bool before = crlLoading_;
    setLoading(true);
    ++requests_;
    UserInterface::ParameterBag none;
    const int result = Executor::instance()->runBeside(Command::UpdateCrls, none);
    if (--requests_ == 0 && std::exchange(completed_, false))
        QMetaObject::invokeMethod(this, &CdpModel::onCrlLoadingComplete, Qt::QueuedConnection);
    else if (result < 0)
        setLoading(before);
    return result;
}

/// The news may come before the caller knows that there is something to wait for.
void CdpModel::onCrlLoadingComplete() {
    if (requests_ > 0) {
        completed_ = true;
        return;
    }
    refresh();
    emit crlLoadingComplete();
}

void CdpModel::setLoading(bool loading) {
    if (std::exchange(crlLoading_, loading) != loading && !points_.empty())
        emit dataChanged(index(0, 0), index(rowCount() - 1, 0), {StatusCRL});
}

int CdpModel::importCrlFromFile(const QString& path) {
    const std::string file = localPath(path).toStdString();
    // The service may have no right to read the user's folders.
    const QTemporaryDir folder("/tmp/kvrg-XXXXXX");
    const std::string copy = folder.filePath(QFileInfo(qt(file)).fileName()).toStdString();
    try {
        safefile::replaceFile(copy, safefile::readRegularFile(file));
    } catch (const std::system_error& error) {
        kvr::log::error("Cannot copy \"%s\": %s") % file % error.what();
        return kvr::result::invalidParameters;
    }
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::CertPath, copy);
    bag.appendStringParameter(Param::CertKind, "crl");
    bag.appendStringParameter(Param::User, Executor::instance()->username);
    return Executor::instance()->run(Command::AddCertificate, bag);
}

void CdpModel::importCrlFromFolder(const QString& path) {
    const QDir folder = QFileInfo(localPath(path)).absolutePath();
    QStringList failures;
    for (const QString& name : folder.entryList({"*.crl"}, QDir::Files)) {
        const int result = importCrlFromFile(folder.filePath(name));
        if (result >= 0) continue;
        failures << name + ": " +
                        (result == kvr::result::invalidCrl  // whatever the service dislikes
                             ? tr("It is damaged, or its root certificate is not installed")
                             : qt(kvr::messages::error_string(result)));
    }
    read();
    emit Executor::instance()->updateCertificatesList();  // their states rest on the lists
    if (!failures.isEmpty())
        emit showMessage(QmlExecutor::tr("Failed to import CRL"), failures.join('\n'));
}
