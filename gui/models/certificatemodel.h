// The certificates of one store: the user's own, those of access servers, or the machine's
// authorities.
//
// Rows are as the store had them at the last refresh(). Whether certificates are good takes longer
// to find, so that follows a moment later, with dataChanged(); until then a certificate has the
// status it had before, or none at all.
//
// An import ends with a look at the certificate's authorities. When one is missing, the model asks
// for its file and waits: signalRequestLoadFoundRoot() proposes one, signalRequestRootPath() and,
// after a wrong one, signalWrongRootPath() want one. All name the authority, which may be one below
// the root. Each is answered by one call of provideRootCertForImport() or skipRootCertImporting().
#pragma once

#include <QAbstractTableModel>
#include <QVariantMap>
#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "core/certs/certprocessor.h"
#include "gui/models/certificatefiles.h"
#include "gui/models/refresher.h"
#include "gui/shared/worker.h"

class QEventLoop;

class CertificateModel : public QAbstractTableModel {
    Q_OBJECT

    Q_PROPERTY(int type READ type WRITE setType)  // CertType; rows follow at the next refresh()
    /// Whether revocation lists count in the status.
    Q_PROPERTY(bool check_on_crl READ checkOnCrl WRITE setCheckOnCrl)

public:
    enum CertType {
        USER = CertStorage::UserCerts,
        AS = CertStorage::ServerCerts,
        CA = CertStorage::CaCerts
    };
    Q_ENUM(CertType)
    enum CertificateRole {
        TableDataRole = Qt::UserRole + 1,
        CommonNameData,
        Status,     // "Valid;TEXT" or "NotValid;TEXT"
        StatusCRL,  // of the revocation lists of the certificate and its authorities
        SerialData,
    };
    Q_ENUM(CertificateRole)

    explicit CertificateModel(QObject* parent = nullptr);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    int type() const { return type_; }
    void setType(int type);
    bool checkOnCrl() const { return checkOnCrl_; }
    void setCheckOnCrl(bool check);

    Q_INVOKABLE int count() const { return rowCount(); }
    Q_INVOKABLE int refresh();
    Q_INVOKABLE void remove(int row);

    // One row. Outside the list there is nothing: an empty text or map, -1, false.

    Q_INVOKABLE QVariantMap get(int row) const;
    Q_INVOKABLE QString getCertStatus(int row) const;
    Q_INVOKABLE int getCertCrlStatus(int row) const;  // see kvr::messages::crl_status; 1: unknown
    Q_INVOKABLE bool certIsNotRevoked(int row) const;
    Q_INVOKABLE QString getCertSubjectCN(int row) const;
    Q_INVOKABLE QString getCertSerialNumber(int row) const;
    Q_INVOKABLE int getCertIndexInStorage(int row) const;
    Q_INVOKABLE int getCertIndexBySubjectCN(const QString& commonName) const;  // its row
    Q_INVOKABLE int getIndexInList(const QString& storageIndex) const;         // hexadecimal

    // --- Imports (certificatemodel_import.cpp). Files are paths or URLs.

    Q_INVOKABLE void append(const QString& fileName);
    Q_INVOKABLE void provideRootCertForImport(const QString& fileName) { answer(fileName); }
    Q_INVOKABLE void skipRootCertImporting() { answer({}); }

    /// The names of the folder's files that hold a certificate for users.
    Q_INVOKABLE QList<QString> searchForUserCertsInDir(const QString& folder) const;
    /// Those of stand-alone key files, among the first ten files.
    Q_INVOKABLE QList<QString> searchForTopSecretKeys(const QString& folder) const;

    // --- Private keys of user certificates (certificatemodel_keys.cpp). The imports answer 0 or a
    //     negative code.

    /// Imports a certificate and a key file that belong together.
    Q_INVOKABLE int appendKeyPair(const QByteArray& key_storage_path,
                                  const QString& imported_key_name, const QString& key_storage_pin,
                                  const QString& imported_cert_path, int ks_type, int ras_version);
    /// Imports a certificate whose key is stored already.
    Q_INVOKABLE int appendCertWithKeyMatching(const QString& imported_cert_path,
                                              const QByteArray& key_storage_path, int key_index,
                                              const QString& key_name,
                                              const QString& key_storage_pin, int ks_type,
                                              int ras_version);
    Q_INVOKABLE QString getKeyNameForCert(int row) const;  // such as "Rutoken/my key"
    Q_INVOKABLE bool certHasKey(int row) const;

    static QString formatDn(const UserInterface::KvrDn& name);
    static QString formatAuthority(const UserInterface::KvrDn& name);  // in a few words
    static QString formatDate(std::time_t time);

signals:
    void showMessage(QString messageTitle, QString message);
    void signalRequestLoadFoundRoot(QString certName, QString authority);
    void signalRequestRootPath(QString authority);
    void signalWrongRootPath(QString authority);
    void certificateSuccessfullyAdded();

private:
    using Row = UserInterface::CertProcessor::Info;  // index in the store, and properties
    struct State {
        QString status;
        int lists;  // as getCertCrlStatus() tells
        bool operator==(const State&) const = default;
    };
    using States =
        std::map<std::pair<int, std::vector<char>>, State>;  // by index and serial number

    void read();
    void findStates();
    void announceChange();
    const Row* row(int number) const;
    const State* state(int number) const;

    static std::string kindName(CertStorage::CertType store);  // as commands call it

    // Imports
    int importFile(CertStorage::CertType store, const QString& path);
    Certificate findIncomplete(const QString& path, int index) const;
    bool isRootCertInstalled(const Certificate& certificate) const;
    /// What an import ends with: the news that it succeeded, or the question for an authority.
    void finishImport(const QString& path, int index, const QString& success);
    void askUserToProvideRootCertificate(const QString& path, const Certificate& certificate);
    static Certificate findLastKnown(const Certificate& certificate);
    QString ask(const std::function<void()>& question);
    void answer(const QString& file);
    int finishKeyImport(int result, const QString& path, const QString& success);
    void tell(const QString& message) { emit showMessage(tr("Certificate import"), message); }

    int type_ = USER;
    bool checkOnCrl_ = false;
    CertStorage::CertType listed_ = CertStorage::UserCerts;  // whose certificates the rows are
    std::vector<Row> rows_;
    States states_;

    QEventLoop* question_ = nullptr;  // runs while the model waits for a file
    std::optional<QString> answer_;

    Refresher refresher_;
    Worker worker_;
};
