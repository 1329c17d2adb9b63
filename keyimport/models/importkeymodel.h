// The key manager's command hub. It has one command, which makes a key container of another
// program's key file, and needs no service for it.
//
// What the command wants from the user becomes a signal; the answer ends the question that is open.
#pragma once

#include <QObject>
#include <QString>

#include "core/hub/hui.h"
#include "core/request/ibuttonui.h"
#include "gui/shared/questions.h"
#include "gui/shared/theme.h"
#include "keyimport/models/storagefinder.h"

class ImportKeyModel : public QObject, public UserInterface::HUI, public iButtonUi {
    Q_OBJECT

    Q_PROPERTY(int colorTheme MEMBER colorTheme_ CONSTANT)  // 0: light, 1: dark
    Q_PROPERTY(QString appVersion READ appVersion CONSTANT)
    Q_PROPERTY(int ksMode READ ksMode CONSTANT)

public:
    /// How entropy is collected: always by clicks at a target.
    enum KSMode { KS1, KS2, KS3 };
    Q_ENUM(KSMode)

    ImportKeyModel();
    ~ImportKeyModel() override;

    QString appVersion() const;
    int ksMode() const { return KS1; }

    /// From a storage, by the path of the file, into another one. 0, or the code of the failure;
    /// keyImported() or importFailed() say the same in words, unless the user refuses the password.
    Q_INVOKABLE int importKey(const QString& imported_key_path, const QByteArray& new_key_path,
                              const QString& imported_key_name, const QString& imported_key_pin,
                              const QString& new_key_pin, const QString& new_key_name,
                              int imported_ks_type, int new_ks_type);
    Q_INVOKABLE void openMailClient(const QString& recipient, const QString& subject,
                                    const QString& body);

    // Answers
    Q_INVOKABLE void setPassword(const QString& password);
    Q_INVOKABLE void rejectPassword() { questions_.refuse<answer::Text>(); }
    Q_INVOKABLE void entropyReady(const QByteArray& nextSeed);
    Q_INVOKABLE void entropyCanceled() { questions_.refuse<answer::Entropy>(); }
    Q_INVOKABLE void entropyFailed() { questions_.answer(answer::Entropy{}); }

signals:
    void requireKeyPassword(QString keyName, int tryCount);  // tries that are left, with this one
    void startEntropyGeneration();
    void showIButtonRequest(QString msg);
    void closeIButtonRequest();

    void keyImported(QString msg);
    void importFailed(QString msg);

private:
    int generateEntropy(std::string& seed, int rasVersion) override;
    bool isIButtonReady() override;

    // Nothing else is ever asked here.
    void CallbackNotify(Message&) override {}
    int fillImportedProfileParams(ParameterBag&, unsigned int) override { return 0; }
    int getRootCertForLogin(ParameterBag&) override { return 0; }
    int askPin(std::string&, bool&, const std::string&) override { return 0; }
    int askPassword(std::string&, const std::string&, bool, bool, unsigned int) override {
        return 0;
    }
    int askKeyPassword(std::string&, bool&, const std::string&, bool, bool, unsigned int,
                       bool) override {
        return 0;
    }
    int askUserPassword(std::string&, bool&, const std::string&, bool, bool,
                        unsigned int) override {
        return 0;
    }
    int askYesNo(const std::string&, bool) override { return 0; }
    void displayMessage(const std::string&, int) override {}
    void blockingConnect() override {}

    const int colorTheme_ = storedColorTheme();
    Questions questions_;
    const std::shared_ptr<StorageFinder> finder_ = StorageFinder::shared();  // shows the new key
};
