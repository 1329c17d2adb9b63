// Packs what the makers need to look into a user's problem into a file that the user chooses.
#pragma once

#include <QObject>
#include <QString>

class DiagnosticModel : public QObject {
    Q_OBJECT

    Q_PROPERTY(int colorTheme READ colorTheme CONSTANT)  // 0: light, 1: dark
    Q_PROPERTY(bool hasRootAccess READ hasRootAccess CONSTANT)
    Q_PROPERTY(bool requiresRootAccess READ requiresRootAccess CONSTANT)
    Q_PROPERTY(QString appVersion READ appVersion CONSTANT)
    Q_PROPERTY(QString archive READ archive NOTIFY startArchiveCreation)  // the last one's path

public:
    DiagnosticModel();

    int colorTheme() const { return colorTheme_; }
    bool hasRootAccess() const;
    bool requiresRootAccess() const { return false; }
    QString appVersion() const;
    QString archive() const { return archive_; }

public slots:
    /// Returns when the file is written, with createArchiveResult() before that. False: the user
    /// chose no file, or is still waiting for another one.
    bool saveAuditData(bool includeDumps);
    /// An older file of that name is then still there.
    void stopSavingAuditData();

signals:
    void startArchiveCreation();
    void createArchiveResult(bool isSuccess);

private:
    const int colorTheme_;
    QString archive_;
    bool saving_ = false;
};
