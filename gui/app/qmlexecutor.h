// The controller: what the screens call, read and listen to. In QML it is called Executor.
//
// A question arrives as one of the signals named below. Only one is open at a time, and `question`
// is its number. A dialog remembers the number when it opens. When the property no longer holds it,
// the question is gone and the dialog has to close; when the dialog closes in any way without an
// answer, it calls dismissQuestion() with the number:
//
//     property int number
//     onOpened: number = Executor.question
//     onClosed: Executor.dismissQuestion(number)
//     Connections {
//         target: Executor
//         function onQuestionChanged(question) { if (question !== number) close() }
//     }
//
// The names of methods and signals are what the screens use, spelling included. They are grouped by
// the file that implements them, qmlexecutor_NAME.cpp.
#pragma once

#include <QByteArray>
#include <QDeadlineTimer>
#include <QObject>
#include <QString>
#include <QStringList>
#include <QTimer>
#include <chrono>

#include "core/messages/codes.h"
#include "core/request/ibuttonui.h"
#include "gui/app/enums.h"

class Executor;
struct _Account;

class QmlExecutor : public QObject, public iButtonUi {
    Q_OBJECT

    Q_PROPERTY(int question READ question NOTIFY questionChanged)

    // The tunnel
    Q_PROPERTY(int connectionState READ connectionState NOTIFY connectStateChanged)
    Q_PROPERTY(QString currentConnection READ currentConnection NOTIFY currentConnectionChanged)
    Q_PROPERTY(bool isConnectBlock READ isConnectBlock)
    Q_PROPERTY(QString connectMessage READ connectMessage WRITE setConnectMessage NOTIFY
                   connectMessageChanged)
    Q_PROPERTY(int connectMessageType MEMBER connectMessageType_)

    // What the user ticks in a dialog, to be set before the answer
    Q_PROPERTY(
        bool storePassword READ storePassword WRITE setStorePassword NOTIFY storePasswordChanged)
    Q_PROPERTY(bool storePin READ storePin WRITE setStorePin NOTIFY storePinChanged)
    Q_PROPERTY(QString yesNoDlgResult WRITE setYesNoDlgResult)  // "yes" or "no"

    // Preferences, kept in the user's files
    Q_PROPERTY(int colorTheme READ colorTheme WRITE setColorTheme NOTIFY colorThemeChanged)
    Q_PROPERTY(
        bool autoConnect READ autoConnect WRITE setAutoConnect NOTIFY autoConnectSettingsChanged)
    Q_PROPERTY(bool autoDisconnect READ autoDisconnect WRITE setAutoDisconnect NOTIFY
                   autoDisconnectChanged)
    Q_PROPERTY(bool minimizeOnStart READ minimizeOnStart WRITE setMinimizeOnStart NOTIFY
                   minimizeOnStartChanged)
    Q_PROPERTY(bool autoStart READ autoStart WRITE setAutoStart NOTIFY autoStartChanged)
    Q_PROPERTY(bool confirmConnectionReset READ confirmConnectionReset WRITE
                   setConfirmConnectionReset NOTIFY confirmConnectionResetChanged)
    Q_PROPERTY(bool useMagma READ useMagma WRITE setUseMagma NOTIFY useMagmaChanged)
    Q_PROPERTY(bool useGrasshopper READ useGrasshopper WRITE setUseGrasshopper NOTIFY
                   useGrasshopperChanged)

    Q_PROPERTY(bool checkCrl READ checkCrl NOTIFY checkCrlChanged)  // certificates against CRLs
    Q_PROPERTY(QString username READ username)
    Q_PROPERTY(QString appVersion READ appVersion CONSTANT)
    Q_PROPERTY(QString website READ website CONSTANT)
    Q_PROPERTY(QString supportEmail READ supportEmail CONSTANT)
    Q_PROPERTY(bool isAdministratorMode READ isAdministratorMode CONSTANT)
    Q_PROPERTY(bool modifyEnableMode READ modifyEnableMode CONSTANT)
    Q_PROPERTY(int ksMode READ ksMode CONSTANT)
    Q_PROPERTY(bool startedAtLogin READ startedAtLogin CONSTANT)  // not by hand
    Q_PROPERTY(int userActTimeout READ userActTimeout CONSTANT)   // seconds for a confirmation
    Q_PROPERTY(int ProfilePasswordMinLength READ profilePasswordMinLength CONSTANT)

public:
    enum ColorTheme { LightColorTheme, DarkColorTheme };
    Q_ENUM(ColorTheme)
    /// Types of the service's messages, see core/hub/message.h.
    enum ReplyType {
        REPLY_ERROR_TYPE = -1,
        REPLY_SUCCESS_TYPE = 0,
        REPLY_WARNING_TYPE = 1,
        REPLY_INFO_TYPE = 6,
        REPLY_FINISH_TYPE = 7,
        REPLY_STATS = 8,
        REPLY_CONNECTION_INFO_TYPE = 9,
        REPLY_NEED_USER_ACT_TYPE = 16,
        REPLY_USER_ACTION_LOCK_TYPE = 17,
        REPLY_USER_ACTION_UNLOCK_TYPE = 18,
        REPLY_NEED_AS_CERT_ACT_TYPE = 19,
        REPLY_NEED_KEYPASS_UPD_ACT_TYPE = 20,
        REPLY_UPDATE_CRLS_SUCCESS = 21,
        REPLY_UPDATE_CRLS_FAILURE = 22,
        REPLY_INCORRECT_KEYPASS_ACT_TYPE = 23,
        REPLY_INCORRECT_USERPASS_ACT_TYPE = 24,
        REPLY_CONNECTING_ACCESS_SERVER = 25,
        REPLY_NEED_USER_CERTIFICATE = 26,
        REPLY_FINISH_USER_CERTIFICATE = 27,
        REPLY_NEED_KEY_PASSWORD = 28,
        REPLY_FINISH_KEY_PASSWORD = 29,
        REPLY_NEED_TRY_UPDATE_ENTROPY = 30,
        REPLY_FINISH_TRY_UPDATE_ENTROPY = 31,
        REPLY_TLS_ERROR = 33,
        REPLY_NEED_USER_NAME = 34,
        REPLY_FINISH_USER_NAME = 35,
        REPLY_UPDATE_TLS_SERVER_CONFIG_SUCCESS = 39,
        REPLY_NEED_PROXY_CREDENTIALS = 40,
        REPLY_FINISH_PROXY_CREDENTIALS = 41,
        REPLY_DEL_ROOT_CERT_SUCCESS = 42,
        REPLY_DEL_ROOT_CERT_ERROR = 43,
        REPLY_ADD_ROOT_CERT_SUCCESS = 44,
        REPLY_ADD_ROOT_CERT_ERROR = 45,
        REPLY_NEED_STORAGE_PIN = 46,
        REPLY_FINISH_STORAGE_PIN = 47,
        REPLY_CONFIRM_CERT_INSTALLATION_RESULT = 49,
        REPLY_CONFIRM_TLS_SERVER_CONFIG_UPDATE_RESULT = 52,
        REPLY_ADD_CRL_SUCCESS = 54,
        REPLY_ADD_CRL_ERROR = 55,
        REPLY_DELETE_CRL_SUCCESS = 56,
        REPLY_DELETE_CRL_ERROR = 57,
        REPLY_FINISH_UPDATE_KEY_PASSWORD = 58,
        REPLY_TLS_SESSIONS_COUNT = 60,
        REPLY_RESOURCES_LIST = 61,
        REPLY_SAVE_TLS_SERVER_INFO_SUCCESS = 62,
        REPLY_SAVE_TLS_SERVER_INFO_FAILURE = 64,
        REPLY_DELETE_TLS_SERVER_SUCCESS = 66,
        REPLY_DELETE_TLS_SERVER_FAILURE = 67,
        REPLY_IMPORT_RESOURCES_STATUS = 68,
        REPLY_NEED_OTP = 69,
        REPLY_WRONG_OTP = 70,
    };
    Q_ENUM(ReplyType)
    enum FileMode { AnyFile, ExistingFile, Directory, ExistingFiles, DirectoryOnly };
    Q_ENUM(FileMode)
    enum ProtocolVersion { K3PROTO = 3, K4PROTO = 4 };
    Q_ENUM(ProtocolVersion)
    enum NetworkProtocol { UDP, TCP };
    Q_ENUM(NetworkProtocol)
    enum DefaultPort { UDPPort = 4433, TCPPort = 443 };
    Q_ENUM(DefaultPort)
    enum AuthType { CertAuth, LoginAuth };
    Q_ENUM(AuthType)
    enum KSMode { KS1, KS2, KS3 };
    Q_ENUM(KSMode)
    enum CheckSeedValidityResult {
        FailedToLoadSeedFromFile = -2,
        RequiredToUpdateSeed = -1,
        SeedIsValid = 0,
    };
    Q_ENUM(CheckSeedValidityResult)
    enum VerifyAdminCredentialsState { Success, UserNotAdmin, WrongCredentials };
    Q_ENUM(VerifyAdminCredentialsState)
    enum UpdateEntropySeedResult {
        EntropySeedUpdated,
        EntropySeedUpdateInterrupted,
        EntropySeedUpdateFailed,
    };
    Q_ENUM(UpdateEntropySeedResult)
    enum ExportType { All, OnlyProfiles, OnlyResources, OnlyCertificates };
    Q_ENUM(ExportType)
    enum ValidatorState { Invalid, Intermediate, Acceptable };
    Q_ENUM(ValidatorState)
    enum ProfileImportStatus {
        ProfileImported = 0,
        ProfileImportedNeedAuthInfo = 1,
        ProfileImportedNeedKeyInfo = 2,
        ProfileImportInterrupted = 3000,
    };
    Q_ENUM(ProfileImportStatus)
    enum KeyStorageAnswer { KeyStorageRefused = kvr::result::terminatedByUser };
    Q_ENUM(KeyStorageAnswer)

    /// Created by the first call and never destroyed: QML refers to it to the end.
    static QmlExecutor* instance();
    /// From any thread.
    static void quitOnSignal(int signal);
    /// For std::atexit(): when the display goes, Qt leaves the process at once.
    static void quitWithoutDisplay();

    int question() const;
    int connectionState() const { return connectionState_; }
    QString currentConnection() const;
    QString connectMessage() const { return connectMessage_; }
    void setConnectMessage(const QString& text) { connectMessage_ = text; }
    bool isConnectBlock() const { return isConnectBlock_; }
    bool storePassword() const { return storePassword_; }
    bool storePin() const { return storePin_; }
    void setStorePassword(bool store);
    void setStorePin(bool store);
    void setYesNoDlgResult(const QString& answer);
    bool checkCrl() const { return checkCrl_; }
    QString username() const;
    QString appVersion() const;
    QString website() const;
    QString supportEmail() const;
    bool isAdministratorMode() const;
    bool modifyEnableMode() const;
    int ksMode() const { return KS1; }
    bool startedAtLogin() const;
    int userActTimeout() const { return 40; }
    int profilePasswordMinLength() const { return 6; }

    // preferences: a setter saves what has changed
    int colorTheme() const { return colorTheme_; }
    bool autoConnect() const { return autoConnect_; }
    bool autoDisconnect() const { return autoDisconnect_; }
    bool minimizeOnStart() const { return minimizeOnStart_; }
    bool autoStart() const { return autoStart_; }
    bool confirmConnectionReset() const { return confirmConnectionReset_; }
    bool useMagma() const { return useMagma_; }
    bool useGrasshopper() const { return useGrasshopper_; }
    void setColorTheme(int theme);
    void setAutoConnect(bool on);
    void setAutoDisconnect(bool on);
    void setMinimizeOnStart(bool on);
    void setAutoStart(bool on);
    void setConfirmConnectionReset(bool on);
    void setUseMagma(bool on);
    void setUseGrasshopper(bool on);
    Q_INVOKABLE void refreshGUISettings();  // reads them again

    Q_INVOKABLE QString applicationTitle() const;
    Q_INVOKABLE QString errorString(int error) const;

    // answers
    Q_INVOKABLE void dismissQuestion(int number);
    Q_INVOKABLE void setImportConfigPassword(const QString& password);
    Q_INVOKABLE void setOneTimePassword(const QString& password);
    Q_INVOKABLE void rejectPasswordDialog();
    Q_INVOKABLE void reject2Fa();
    Q_INVOKABLE void onOneTimePasswordTimeout();
    Q_INVOKABLE void setAdminCreds(const QString& username, const QString& password);
    Q_INVOKABLE void rejectAdminCreds();
    Q_INVOKABLE void setKeyStorageInfo(const QByteArray& path, const QString& pin, int type);
    Q_INVOKABLE void entropyReady(const QByteArray& seed);
    Q_INVOKABLE void entropyCanceled();
    Q_INVOKABLE void entropyFailed();
    Q_INVOKABLE void acceptConnection();
    Q_INVOKABLE void userAction();
    Q_INVOKABLE void rootCertInfoReady(int index);
    Q_INVOKABLE void tlsUserCertInfoReady(int index);
    Q_INVOKABLE void setProxyCredentialsData(const QString& domain, const QString& login,
                                             const QString& password, bool store);
    Q_INVOKABLE void acceptTLSServerConfigUpdate();
    Q_INVOKABLE void rejectTLSServerConfigUpdate();
    Q_INVOKABLE void onKeyBindingAnswerGiven(const QString& storagePath, int keyIndex,
                                             const QString& keyName, const QString& storagePin,
                                             int storageType, int rasVersion);
    Q_INVOKABLE bool getShowSaveLabel() const;

    // connect
    Q_INVOKABLE void connectWithProfile(const QString& profile, const QString& password = {},
                                        const QString& pin = {}, int address = -1);
    Q_INVOKABLE bool connectWithDefaultProfile(int address = -1);
    Q_INVOKABLE void setTestConnection();
    Q_INVOKABLE void rejectTestConnection();
    Q_INVOKABLE void disconnectLink();
    Q_INVOKABLE void importProfile(const QString& file);  // profileImportStatus() follows
    /// To be called once, when the main screen is complete.
    Q_INVOKABLE void onApplicationInitialized();

    // quit
    Q_INVOKABLE void quitApplication(bool disconnect);
    Q_INVOKABLE void updateSystemTrayIcon();

    // tls
    Q_INVOKABLE void checkConfigUpdate();
    Q_INVOKABLE void checkConfigUpdateForServer(const QString& host);
    Q_INVOKABLE void breaklAllTLSConnections();
    Q_INVOKABLE int getActiveTlsSessionCnt();

    // expiry: warns of certificates and keys; -1: of all
    Q_INVOKABLE void checkCertKeys(int index = -1);

    // services
    Q_INVOKABLE bool isEntropyEnabled();
    Q_INVOKABLE int checkEntropySeedValidity();                    // CheckSeedValidityResult
    Q_INVOKABLE int updateEntropySeed();                           // UpdateEntropySeedResult
    Q_INVOKABLE int validateProfilePassword(const QString& text);  // ValidatorState
    Q_INVOKABLE bool userIsAdmin(const QString& user);
    Q_INVOKABLE void openMailClient(const QString& recipient, const QString& subject,
                                    const QString& body);
    Q_INVOKABLE void deleteSavedPassword(const QString& profile);
    Q_INVOKABLE void deleteAllSavedPassword();
    Q_INVOKABLE void openLink(const QString& link);

    // export
    Q_INVOKABLE void exportSettings(ExportType type);
    /// Empty when the user chooses nothing.
    Q_INVOKABLE QString openFileDialog(const QStringList& filters = {}, FileMode mode = AnyFile,
                                       const QString& folder = {}, const QString& name = {});

    // import
    Q_INVOKABLE void importSettings(const QString& path);
    Q_INVOKABLE void onStopSettingsImport();
    Q_INVOKABLE bool askAndVerifyAdminCredentials();
    Q_INVOKABLE int guessProtocolVersionForKey(const QByteArray& storagePath, int storageType,
                                               const QString& pin, int keyIndex);

signals:
    void questionChanged(int question);

    // Questions, and what answers them. rejectPasswordDialog() refuses those for a text.
    void getPassword(QString title, QString prompt, bool hide_value, bool empty_forbiden,
                     QString default_value);  // these five: setImportConfigPassword()
    void getPin(QString storage, bool wasWrong);
    void getPasswordCustom(QString title, QString prompt, bool empty_forbiden,
                           QString password_type, QString password_owner,
                           int remaining_tries_count);
    void getCertificatePassword(QString title, QString prompt, bool empty_forbiden,
                                QString password_type, QString key_container_name,
                                int remaining_tries_count);
    void getNewPassword(QString prompt, QString password_type, QString password_owner);
    void getOneTimePassword();       // setOneTimePassword() or reject2Fa()
    void getAdminCreds(int status);  // setAdminCreds() or rejectAdminCreds()
    void getKeyStorageInfo();  // setKeyStorageInfo(), with the type KeyStorageRefused to refuse
    void getRootCertInfo();    // rootCertInfoReady() or userAction()
    void getTlsUserCertInfo(QString resourceName);  // tlsUserCertInfoReady()
    void getEntropy(int ras_version);  // entropyReady(), entropyCanceled() or entropyFailed()
    void askProxyCredentials(bool isDomainNeeded);  // setProxyCredentialsData()
    void askUserToAcceptConfigUpdate();             // accept- or rejectTLSServerConfigUpdate()
    void showYesNoDlg(QString question, bool isSeparateWindow);  // yesNoDlgResult
    void showMessage(QString msgBoxTitle, QString message);      // userAction(), when it closes
    void foundUnboundUserCertificate(QString commonName);        // onKeyBindingAnswerGiven()
    void oneTimePasswordTimeout();

    /// Also asks: for the types 16, 19 and 20, acceptConnection() before userAction() means yes.
    void connectMessageChanged(QString message, int messageType);
    void connectStateChanged(int state);
    void connectAddressChanged(QString address);
    /// In a few words, or none where the last step tells more; and all that is known. Without both,
    /// there is nothing wrong any more.
    void connectionFailed(QString reason, QString explanation);
    void currentConnectionChanged(QString connectionName);
    void connectBlock();
    void connectUnblock();
    void showIButtonRequest(QString text);
    void closeIButtonRequest();
    void profileImportStatus(int status);  // ProfileImportStatus, or negative: errorString()
    void importSettingsFinished();
    void tlsResourcesConfigUpdated();
    void checkCrlChanged();

    void storePasswordChanged(bool storePassword);
    void storePinChanged(bool storePin);
    void colorThemeChanged(int colorTheme);
    void autoConnectSettingsChanged(bool enabled);
    void autoDisconnectChanged(bool enabled);
    void minimizeOnStartChanged(bool enabled);
    void autoStartChanged(bool enabled);
    void confirmConnectionResetChanged(bool confirm_connection_reset);
    void useMagmaChanged(bool enabled);
    void useGrasshopperChanged(bool enabled);

protected:
    QmlExecutor();

private:
    // What the front end tells (qmlexecutor.cpp)
    void listen();
    void onChangeConnectState(int state);
    void connectionMessageChanged(const QString& message, int type);
    void onConnectionFailed(int result);
    void onShowMessage(const QString& message, int level);
    void onBlockConnect();
    void onCheckAgainstCrlModeChanged();
    /// Shows a message of the controller's own when its turn comes.
    void tell(const QString& title, const QString& text);

    // connect
    void tellOfDamage();
    bool prepare(_Account& profile);
    std::string defaultProfile() const;
    void connectByItself();
    void forgetNextAttempt();
    void awaitWhatLacks(int result);
    bool askUserToTouchIButton();
    void askiButtonMessage();

    // quit
    void onApplicationAboutToQuit();
    void end(bool disconnect, std::chrono::milliseconds patience = std::chrono::milliseconds(4500));

    // tls
    void onTlsResourcesImportStatus(int status);

    // preferences
    template <typename Value>
    bool take(Value& preference, Value value, void (QmlExecutor::*changed)(Value));
    template <typename Value>
    void prefer(Value& preference, Value value, void (QmlExecutor::*changed)(Value), int parameter);
    void checkSaved(bool isSaved, const std::string& file);

    // export
    bool exportSettingsImpl(const QString& path, ExportType type);

    Executor* const executor_;

    int connectionState_ = Enums::STATE_FREE;
    QString connectMessage_;
    int connectMessageType_ = REPLY_INFO_TYPE;
    bool isConnectBlock_ = false;
    bool storePassword_ = false, storePin_ = false;
    bool checkCrl_ = true;
    QTimer* const autoConnecting_ = new QTimer(this);
    bool connectsByItself_ = false;  // nobody has asked for the attempt that runs
    std::string wanted_;             // the profile that was connected last
    bool awaitsNetwork_ = false;     // for the next such attempt
    bool mayTryAgain_ = false;       // once what it lacked has come
    bool hasLoadedLists_ = false;    // once is enough
    bool ended_ = false;
    bool importing_ = false;

    int colorTheme_ = LightColorTheme;
    bool autoConnect_ = false, autoDisconnect_ = false, autoStart_ = false;
    bool minimizeOnStart_ = true, confirmConnectionReset_ = true;
    bool useMagma_ = false, useGrasshopper_ = false;
    QDeadlineTimer lossIsKnown_;  // to the user: that preferences cannot be saved
};
