// The graphical client's command hub: the one way to the service for the controller and the models.
//
// The GUI thread sends commands only through run(), so that the screens stay alive. Tunnels are
// made and watched by a thread of their own (gui/app/tunnels.h). What the service and running
// commands want from the user becomes a question (gui/shared/questions.h), whose signal is emitted
// here, and whose answer comes back through one of the setters.
//
// All signals are emitted in the GUI thread, in the order in which things happened.
#pragma once

#include <QByteArray>
#include <QObject>
#include <QString>
#include <QThreadPool>
#include <QTimer>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "common/wipe.h"
#include "core/hub/hui.h"
#include "core/keys/keystorage.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "gui/app/enums.h"
#include "gui/app/tunnels.h"
#include "gui/shared/questions.h"

class Executor : public QObject, public UserInterface::HUI {
    Q_OBJECT

public:
    /// Created by the first call, in the GUI thread.
    static Executor* instance();
    static void deleteInstance();
    ~Executor() override;

    /// The screens are ready: tunnels are made and watched from now on.
    void onApplicationInitialized();
    /// The program ends: refuses all questions, gives up all commands, and waits for the threads
    /// that run them. What is asked of the hub afterwards fails.
    void stop();

    // --- Commands (executor.cpp)

    /// Runs a command of UserInterface::Command and answers its result. The GUI thread handles its
    /// events meanwhile, but the user can't go on where he started it (gui/shared/inputpause.h).
    int run(int command, ParameterBag& bag);
    /// The same for other work that may take its time.
    int run(const std::function<int()>& work);
    /// The same for what the GUI thread does by the way: the user goes on with anything.
    int runBeside(int command, ParameterBag& bag);

    // --- The tunnel. These return at once.

    /// Nothing any more once the program ends.
    void ExecuteConnect(const std::string& profile, const KvrSecContainer& password,
                        const KvrSecContainer& pin, bool storePassword, bool storePin,
                        int connectionIndex);  // -1: any address of the profile
    void ExecuteDisconnect() { tunnels_.disconnect(); }
    /// Gives up a connection that is being made, ends one that stands. -1: there is neither.
    int CancelConnect();
    /// The same when the program ends, whatever else does: it needs no event loop.
    void endTunnel(std::chrono::milliseconds patience);
    Enums::ConnectionState connectionState() const { return tunnels_.state(); }
    std::string currentConnectionName() const { return tunnels_.profile(); }
    session_state getCurrentSession() const { return tunnels_.session(); }

    void checkAgainstCrlModeSet(bool) { emit checkAgainstCrlModeChanged(); }

    // --- Imported profiles (executor_import.cpp)

    /// 0, -importedWithoutKey, -importedWithoutCertificate, -1 when the file cannot be read, or
    /// the code of a failure.
    int importProfile(const std::string& path, unsigned int flags);
    /// Connects the profile imported last, with the secrets given then.
    void ExecuteTestConnect();
    void clearTestConnectionCredentials();

    // --- TLS gateways (executor_tls.cpp)

    void setTlsUserCert(int index) const;  // in the user's store; -1: none
    void setProxyCredentialsData(const QString& domain, const QString& login,
                                 const QString& password, bool store) const;
    Q_INVOKABLE void acceptTLSServerConfigUpdate() const;
    Q_INVOKABLE void rejectTLSServerConfigUpdate() const;
    void askServiceToBreaklAllTLSConnections() const;
    /// -1 when the service does not tell. Handles events meanwhile.
    int getActiveTlsSessionCnt();
    void getResourcesListFromBackend() const;  // resourcesListReceived() follows
    void checkConfigUpdate() const { checkConfigUpdateForServer({}); }
    void checkConfigUpdateForServer(const QString& host) const;
    void askServiceToReloadResourcesConfig() const;
    void askBackendToImportResourcesConfig(const std::string& json) const;

    // --- Questions, from any thread (executor_questions.cpp). terminatedByUser: the user refuses.

    int askPin(std::string& pin, bool& store, const std::string& storage) override;
    int askPassword(std::string& password, const std::string& prompt, bool isNew, bool mayBeEmpty,
                    unsigned int attempts) override;
    int askKeyPassword(std::string& password, bool& store, const std::string& container, bool isNew,
                       bool mayBeEmpty, unsigned int attempts, bool offerToStore) override;
    int askUserPassword(std::string& password, bool& store, const std::string& login, bool isNew,
                        bool mayBeEmpty, unsigned int attempts) override;
    int askYesNo(const std::string& question, bool inOwnWindow) override;
    void displayMessage(const std::string& text, int priority) override;
    int generateEntropy(std::string& seed, int rasVersion) override;
    bool isIButtonReady() override;
    int askOneTimePassword(std::string& password) override;
    void blockingConnect() override;

    int askKeyPasswordQml(std::string& password, bool& store, const QString& title,
                          const QString& prompt, bool emptyForbidden, const QString& container,
                          int attempts);
    /// Of a key that is only tried now: nothing would use a stored password.
    int askPasswordToTry(std::string& password, const QString& container, int attempts);
    int askUserPasswordQml(std::string& password, bool& store, const QString& title,
                           const QString& prompt, bool emptyForbidden, const QString& login,
                           int attempts);
    int askPinQml(std::string& pin, bool& store, const QString& storage);
    int askStringValue(std::string& value, const QString& title, const QString& prompt, bool hidden,
                       bool emptyForbidden, const QString& proposal);
    kvr::WipedText askNewPassword();  // empty: refused
    /// `status`: QmlExecutor::VerifyAdminCredentialsState of the try before.
    int askAdministratorPassword(std::string& user, std::string& password, int status);

    /// The line in which all questions wait, for those that are not asked above.
    Questions& questions() { return questions_; }

    // --- Answers, for the controller. Each ends the open question if that is what it asks for.

    void setProfilePassword(const std::string& text);
    void rejectPassword() { questions_.refuse<answer::Text>(); }
    void setAdminCredentials(const std::string& user, const std::string& password);
    void rejectAdminCredentials() { questions_.refuse<answer::Administrator>(); }
    void setKeyStorageInfo(const std::string& path, const std::string& pin, int type);
    void setRootCert(int index);  // -1: none
    void setYesNoDlgResult(const QString& answer);
    void setConnectionAccepted(bool accepted) { accepted_ = accepted; }
    /// The confirmation has been answered, or the message read.
    void resetWaitUserAction();
    void setiButtonReadyness(bool ready) { questions_.answer(answer::Touch{ready}); }
    void setEntropyReady(const QByteArray& seed);
    void setEntropyCanceled() { questions_.refuse<answer::Entropy>(); }
    void setEntropyFailed() { questions_.answer(answer::Entropy{}); }
    // What the user has ticked; the next text takes it along.
    void setStorePassword(bool store) { storePassword_ = store; }
    void setStorePin(bool store) { storePin_ = store; }
    /// Whether the open dialog offers to store what is typed.
    bool getShowSaveLabel() const { return showSaveLabel_; }

signals:
    // The tunnel
    void changeConnectState(int state);
    void changeConnectMessage(QString message, int type);  // QmlExecutor::ReplyType
    void changeConnectingAddress(QString address);
    void connectionFailed(int result);
    void serviceFound(bool isThere);  // or lost
    void blockConnect();
    void checkAgainstCrlModeChanged();

    // Questions, when their turn has come
    void requireStringValue(QString title, QString prompt, bool hideValue, bool emptyForbiden,
                            QString defaultValue = {});
    void requirePin(QString storage, bool wasWrong);
    void requireKeyPassword(QString title, QString prompt, bool emptyForbiden,
                            QString keyContainerName, int remainingTriesCount);
    void requireUserPassword(QString title, QString prompt, bool emptyForbiden, QString login,
                             int remainingTriesCount);
    void requireNewPassword();
    void requireNewKeyPassword(QString key_container_name, QString prompt);
    void requestOneTimePassword();
    void requireAdminCreds(int status);
    void requireKeyStorage();
    void requireRootCert();
    void requireTlsUserCert(QString resource_name);
    void askProxyCredentials(bool isDomainNeeded);
    void askUserToAcceptConfigUpdate();
    void askYesNoShow(QString question, bool isSeparateWindow);
    void showMessage(QString message, int level = 6);
    void getEntropy(int rasVersion);
    void getiButton();

    // What has changed
    void updateProfilesList();
    void updateCertificatesList();
    void crlLoadingComplete();
    void resourcesListReceived(QString jsonString);
    void tlsServerInfoSaved(qulonglong serverId, QString name, QString host);
    void failedToSaveTlsServerInfo();
    void tlsServerDeleted(qulonglong serverId);
    void failedToDeleteTlsServer();
    void tlsResourcesConfigUpdated();
    void tlsResourcesImportStatus(int status);
    void tlsSessionsCounted(int count);

private:
    Executor();

    /// Emits a signal in the GUI thread, after what happened before.
    template <typename... Parameters, typename... Arguments>
    void announce(void (Executor::*signal)(Parameters...), Arguments... arguments) {
        QMetaObject::invokeMethod(
            this, [=, this] { (this->*signal)(arguments...); }, Qt::QueuedConnection);
    }

    // What the service tells and asks (executor_notify.cpp, executor_notifytls.cpp)
    void CallbackNotify(Message& message) override;
    bool notifyOfConnection(const Message& message, const std::string& text);
    void answerService(const Message& message, const std::string& text);
    bool confirm(const QString& question, int type);
    void sendOneTimePassword(const Message& request);
    void showAddress(const QString& address);
    void notifyOfTls(const Message& message, const std::string& text);
    void sendTlsKeyPassword(const std::string& container);
    void sendNewTlsKeyPassword(nlohmann::json request);

    // Passwords of keys that have expired (executor_keypassword.cpp)
    void offerNewKeyPassword(const std::string& profile);
    void updateKeyPasswdOnRequest(const std::string& profile);
    kvr::WipedText updateTlsKeyPasswdOnRequest(const KeyStorage::key_param& key, StorageType type,
                                               const std::string& currentPassword);
    kvr::WipedText askNewKeyPassword(const std::string& container);
    int changeKeyPassword(ParameterBag& bag, const std::string& password);
    void tellOfKeyPassword(int result);
    void tell(const std::string& text, int priority);

    // What an import still needs (executor_import.cpp)
    int fillImportedProfileParams(ParameterBag& bag, unsigned int wanted) override;
    int getRootCertForLogin(ParameterBag& bag) override;

    // executor_questions.cpp
    std::optional<answer::Text> askText(bool offerToStore, const std::function<void()>& show);
    int askPassword(std::string& password, bool& store, bool offerToStore,
                    const std::function<void()>& show);

    // executor_tls.cpp
    void sendToTls(const Message& message) const;
    void sendToTls(int type, std::string_view payload = {}) const;
    void sendCurrentLocale();

    /// An imported profile and what the user gave for it, to try it afterwards.
    struct TestConnection {
        std::string profile;
        KvrSecContainer password, pin;
    };
    static thread_local TestConnection* import_;  // what this thread imports, or null

    Questions questions_;
    Tunnels tunnels_;
    QTimer cancelling_;
    mutable QThreadPool sending_;  // to the service for TLS gateways, which may not read

    // For the GUI thread
    TestConnection testConnection_;
    QString lastAddress_;
    bool accepted_ = false;
    bool storePassword_ = false, storePin_ = false;
    bool showSaveLabel_ = false;
};
