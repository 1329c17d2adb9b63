// Where revocation lists come from: the distribution points that certificates name, and those that
// users have added for the whole machine.
//
// Long lists take their time to read, so the rows follow a moment after refresh(). Points count as
// the same whatever the case of their letters. The added ones keep the spelling that was typed:
// servers may heed it.
#pragma once

#include <QAbstractTableModel>
#include <QVariantMap>
#include <optional>
#include <string>
#include <vector>

#include "core/certs/certprops.h"
#include "core/hub/parameters.h"
#include "core/users/context.h"
#include "gui/shared/worker.h"

class CdpModel : public QAbstractTableModel {
    Q_OBJECT

public:
    enum CdpRole {
        TableDataRole = Qt::UserRole + 1,
        Producer,  // 0: added by hand, 1: only named by certificates
        Issuer,
        Url,
        StatusCRL,
    };
    Q_ENUM(CdpRole)

    explicit CdpModel(QObject* parent = nullptr);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    /// Also ends the wait for lists that are being loaded.
    Q_INVOKABLE void refresh();

    Q_INVOKABLE QString get(int row) const;
    Q_INVOKABLE bool isUserAddedCdp(int row) const;
    Q_INVOKABLE bool isCdpAlreadyAdded(const QString& url) const;
    /// 0, or what is wrong with the point's list; see kvr::messages::crl_status.
    Q_INVOKABLE int getCrlStatusForCdp(int row) const;
    /// "cdp", "issuer", "lastUpdate" and "nextUpdate"; empty when there is no list.
    Q_INVOKABLE QVariantMap getCrlForCdp(int row) const;

    // Changes, which the service makes. showMessage() tells what fails.

    Q_INVOKABLE void addCdpUrl(const QString& url);
    Q_INVOKABLE void set(int row, const QString& url);
    Q_INVOKABLE void remove(int row);
    /// Has the lists of all points loaded. 0: crlLoadingComplete() follows.
    Q_INVOKABLE int updateCrls();
    Q_INVOKABLE int importCrlFromFile(const QString& path);
    /// All lists in the folder that the path lies in.
    Q_INVOKABLE void importCrlFromFolder(const QString& path);

signals:
    void showMessage(QString messageTitle, QString message);
    void crlLoadingComplete();

private:
    struct Point {
        std::string url;
        bool isAdded;
        /// Of its list or, without one, of the certificate that names it.
        std::optional<UserInterface::CertProps> properties;
        int status;
    };
    using Points = std::vector<Point>;

    static Points findPoints(Context owner);
    void read();
    const Point* point(int row) const;
    void onCrlLoadingComplete();
    void setLoading(bool loading);
    int change(int command, const std::vector<std::string>& urls, const QString& title);

    Points points_;
    bool crlLoading_ = false;
    int requests_ = 0;        // to load lists, on their way to the service
    bool completed_ = false;  // what one of them wanted
    Worker worker_;
};
