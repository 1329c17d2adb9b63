#include "gui/models/certificatemodel.h"

#include <QDateTime>
#include <QRegExp>
#include <algorithm>

#include "common/text.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/settings/older.h"
#include "gui/app/executor.h"
#include "gui/shared/texts.h"

namespace Param = UserInterface::Param;
using UserInterface::CertProcessor, UserInterface::KvrDn;

namespace {

qint64 daysTo(std::time_t time) {
    return QDate::currentDate().daysTo(QDateTime::fromSecsSinceEpoch(time).date());
}

QString hex(const std::vector<char>& bytes) {
    return QByteArray(bytes.data(), static_cast<int>(bytes.size())).toHex().toUpper();
}

/// Whether certificates of a store are good, for a thread of its own.
class Check {
public:
    Check(const Context& owner, CertStorage::CertType store, bool checkCrl)
        : owner_(owner), store_(store), checkCrl_(checkCrl), processor_(&owner_, store) {
        settings::load(settings_);
    }

    QString status(const SecContainer& certificate, std::time_t validTo) {
        const auto text = [](const char* word, int code) {
            return word + qt(kvr::messages::cert_status(code));
        };
        int result = processor_.extendedVerify(certificate, checkCrl_);
        // A certificate that names no revocation list needs none.
        if (checkCrl_ && result <= kvr::result::crlNotFound &&
            result >= kvr::result::crlIssuerNotFound)
            result =
                processor_.checkRevocation(certificate, CertProcessor::ListNeeded::IfPointNamed);
        if (result != 0) return text("NotValid;", result);
        if (store_ == CertStorage::UserCerts) {
            long keyValidTo = 0;
            if (const int key = processor_.checkCertPrivateKey(certificate, keyValidTo); key != 0)
                return text("NotValid;", key);
            if (const auto days = daysTo(keyValidTo);
                days <= settings_.keys_warning_expiration_days)
                return "Valid;" +
                       CertificateModel::tr("Private key expires in %1 day(s)").arg(days);
        }
        const auto days = daysTo(validTo);
        if (days > settings_.cert_warning_expiration_days) return text("Valid;", 0);
        return "Valid;" + CertificateModel::tr("Certificate expires in %1 day(s)").arg(days);
    }

    int lists(const SecContainer& certificate) {
        const int result = processor_.checkLists(certificate);
        return result == kvr::result::authorityNotFound ? kvr::result::crlIssuerNotFound : result;
    }

private:
    Context owner_;
    const CertStorage::CertType store_;
    const bool checkCrl_;
    CertProcessor processor_;
    settings::General settings_;
};

}  // namespace

CertificateModel::CertificateModel(QObject* parent)
    : QAbstractTableModel(parent), refresher_("CertificateModel", [this] { read(); }) {
    connect(Executor::instance(), &Executor::updateCertificatesList, this,
            &CertificateModel::refresh);
    connect(Executor::instance(), &Executor::crlLoadingComplete, this,
            &CertificateModel::findStates);
}

void CertificateModel::setType(int type) {
    if (type == type_) return;
    beginResetModel();  // other stores have other columns
    type_ = type;
    endResetModel();
}

void CertificateModel::setCheckOnCrl(bool check) {
    if (std::exchange(checkOnCrl_, check) != check) findStates();
}

int CertificateModel::refresh() {
    refresher_();
    return 0;
}

void CertificateModel::read() {
    const auto store = static_cast<CertStorage::CertType>(type_);
    CertProcessor::InfoList rows;
    CertProcessor(Executor::instance(), store).fillInfoList(rows);
    beginResetModel();
    listed_ = store;
    rows_.assign(rows.begin(), rows.end());
    endResetModel();
    findStates();
}

void CertificateModel::findStates() {
    if (rows_.empty()) return;
    worker_.start(
        [rows = rows_, store = listed_, checkCrl = checkOnCrl_,
         owner = Context(*Executor::instance())](const auto& isWanted) {
            const std::unique_ptr<CertStorage> entries(CertStorage::Open(owner.username, store));
            Check check(owner, store, checkCrl);
            States states;
            for (const auto& [index, properties] : rows) {
                if (!isWanted()) break;
                SecContainer bytes;
                const bool isThere = entries && entries->getContainer(bytes, index) == 0;
                states[{index, properties.serial}] =
                    isThere ? State{check.status(bytes, properties.validTo), check.lists(bytes)}
                            : State{"", 1};
            }
            return states;
        },
        [this](States states) {
            if (states == states_) return;
            states_ = std::move(states);
            if (!rows_.empty())
                emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
        });
}

int CertificateModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(rows_.size());
}

int CertificateModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : type_ == CA ? 2 : 3;
}

QHash<int, QByteArray> CertificateModel::roleNames() const {
    static const QHash<int, QByteArray> names = {{CommonNameData, "name"},
                                                 {Status, "status"},
                                                 {StatusCRL, "statusCRL"},
                                                 {SerialData, "serialData"}};
    return names;
}

QVariant CertificateModel::data(const QModelIndex& index, int role) const {
    if (!row(index.row())) return {};
    const State* const known = state(index.row());
    switch (role) {
        case CommonNameData: {
            // Some have none, and a row without a name could be anybody's.
            const QString name = getCertSubjectCN(index.row());
            return name.isEmpty() ? get(index.row())["subject"] : name;
        }
        case Status:
            return known ? known->status : QVariant();
        case StatusCRL:
            return known ? qt(kvr::messages::crl_status(known->lists)) : QVariant();
        case SerialData:
            return getCertSerialNumber(index.row());
        default:
            return "";
    }
}

const CertificateModel::Row* CertificateModel::row(int number) const {
    return number >= 0 && number < rowCount() ? &rows_[static_cast<std::size_t>(number)] : nullptr;
}

const CertificateModel::State* CertificateModel::state(int number) const {
    const Row* const chosen = row(number);
    if (!chosen) return nullptr;
    const auto found = states_.find({chosen->first, chosen->second.serial});
    return found == states_.end() ? nullptr : &found->second;
}

QVariantMap CertificateModel::get(int number) const {
    const Row* const shown = row(number);
    if (!shown) return {};
    const auto& [index, properties] = *shown;
    return {
        {"subject", formatDn(properties.subject)},
        {"subjectCN", qt(properties.subject.commonName)},
        {"issuer", formatDn(properties.issuer)},
        {"from", formatDate(properties.validFrom)},
        {"to", formatDate(properties.validTo)},
        {"status", getCertStatus(number)},
        {"index", qt(indexToString(index))},
        {"serialNumber", hex(properties.serial)},
        {"authority", formatAuthority(properties.issuer)},
    };
}

QString CertificateModel::getCertStatus(int number) const {
    const State* const known = state(number);
    return known ? known->status : "";
}

int CertificateModel::getCertCrlStatus(int number) const {
    const State* const known = state(number);
    return known ? known->lists : 1;
}

bool CertificateModel::certIsNotRevoked(int number) const {
    const Row* const chosen = row(number);
    const std::unique_ptr<CertStorage> store(CertStorage::Open(Executor::instance(), listed_));
    SecContainer bytes;
    if (!chosen || !store || store->getContainer(bytes, chosen->first) != 0) return false;
    constexpr int revoked[] = {kvr::result::certificateRevoked, kvr::result::authorityRevoked,
                               kvr::result::crlNotFound, kvr::result::invalidCrl,
                               kvr::result::crlIssuerNotFound};
    const int result = CertProcessor(Executor::instance(), listed_)
                           .checkRevocation(bytes, CertProcessor::ListNeeded::IfPointNamed);
    return std::ranges::find(revoked, result) == std::end(revoked);
}

QString CertificateModel::getCertSubjectCN(int number) const {
    const Row* const chosen = row(number);
    return chosen ? qt(chosen->second.subject.commonName) : "";
}

QString CertificateModel::getCertSerialNumber(int number) const {
    const Row* const chosen = row(number);
    return chosen ? hex(chosen->second.serial) : "";
}

int CertificateModel::getCertIndexInStorage(int number) const {
    const Row* const chosen = row(number);
    return chosen ? chosen->first : -1;
}

int CertificateModel::getCertIndexBySubjectCN(const QString& commonName) const {
    const auto found = std::ranges::find(rows_, commonName.toStdString(), [](const Row& row) {
        return row.second.subject.commonName;
    });
    return found == rows_.end() ? -1 : static_cast<int>(found - rows_.begin());
}

int CertificateModel::getIndexInList(const QString& storageIndex) const {
    bool isNumber = false;
    const int index = storageIndex.toInt(&isNumber, 16);
    const auto found = std::ranges::find(rows_, index, &Row::first);
    return isNumber && found != rows_.end() ? static_cast<int>(found - rows_.begin()) : -1;
}

void CertificateModel::remove(int number) {
    const Row* const chosen = row(number);
    if (!chosen) {
        emit showMessage(tr("Remove error"), tr("Cannot remove certificate(s)"));
        return;
    }
    const auto& [index, properties] = *chosen;
    const KvrDn &subject = properties.subject, &issuer = properties.issuer;
    const auto whole = [](const std::string& text) {
        return QRegExp::escape(qt(text)).toStdString();
    };
    UserInterface::ParameterBag bag;
    bag.appendStringParameter(Param::CertKind, kindName(listed_));
    // Others may have the same names.
    bag.appendStringParameter(Param::CertIndex, std::to_string(index));
    bag.appendStringParameter(Param::SubjectName, whole(subject.commonName));
    bag.appendStringParameter(Param::SubjectOrganization, whole(subject.organization));
    bag.appendStringParameter(Param::IssuerName, whole(issuer.commonName));
    bag.appendStringParameter(Param::IssuerOrganization, whole(issuer.organization));
    const int result = Executor::instance()->run(UserInterface::Command::DeleteCertificates, bag);
    if (result < 0) emit showMessage(tr("Remove error"), qt(kvr::messages::error_string(result)));
    announceChange();
}

/// Certificates rest on those of other stores, and profiles on certificates: all follow.
void CertificateModel::announceChange() {
    emit Executor::instance()->updateCertificatesList();
}

std::string CertificateModel::kindName(CertStorage::CertType store) {
    return store == CertStorage::CaCerts ? "ca" : store == CertStorage::ServerCerts ? "as" : "user";
}

QString CertificateModel::formatDate(std::time_t time) {
    return QDateTime::fromSecsSinceEpoch(time).toString("dd.MM.yyyy");
}

/// Several have a name such as "Root CA".
QString CertificateModel::formatAuthority(const KvrDn& name) {
    QStringList words = {qt(name.commonName), qt(name.organization)};
    words.removeAll("");
    words.removeDuplicates();
    const QString text = words.isEmpty() ? formatDn(name) : words.join(", ");
    return qt(kvr::shownName(text.toStdString()));
}

QString CertificateModel::formatDn(const KvrDn& name) {
    QString text = "CN=" + qt(name.commonName);
    for (const auto& [label, value] : {std::pair(", SN=", &name.surname),
                                       {", G=", &name.givenName},
                                       {", t=", &name.title},
                                       {", E=", &name.email},
                                       {", STREET=", &name.streetAddress},
                                       {", L=", &name.locality},
                                       {", ST=", &name.stateOrProvince},
                                       {", C=", &name.country},
                                       {", O=", &name.organization},
                                       {", OU=", &name.orgUnit},
                                       {", SNILS=", &name.SNILS},
                                       {", OGRN=", &name.OGRN},
                                       {", INN=", &name.INN},
                                       {", OGRNIP=", &name.OGRNIP},
                                       {", DESCRIPTION=", &name.description}})
        if (!value->empty()) text += label + qt(*value);
    return text;
}
