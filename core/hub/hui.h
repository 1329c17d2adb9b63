// The command hub: what every program that users see is built on.
//
// A program derives one class from HUI and keeps one object of it for its whole life. It runs the
// numbered commands of core/hub/commands.h:
//
//     FrontEnd hub;          // derived from UserInterface::HUI
//     hub.initCmdIface();    // unless the program never talks to the service
//     UserInterface::HUI::ParameterBag bag;
//     bag.setParam(Param::Name, "office");
//     const int result = hub.SendCommand(Command::Connect, bag);
//
// Commands ask the user through the operations that the program overrides, on the thread that runs
// the command. What the service has to say arrives at CallbackNotify on threads of the hub's own.
#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "common/api.h"
#include "common/distinguishedname.h"
#include "core/config/records.h"
#include "core/hub/cmdissuer.h"
#include "core/hub/commandlock.h"
#include "core/hub/commands.h"
#include "core/hub/message.h"
#include "core/hub/parameters.h"
#include "core/messages/codes.h"
#include "core/secrets/kvr_passwd.h"
#include "core/users/context.h"

class CertMetadata;
class Config;
struct CfgCommand;
namespace crypto {
class x509Cert;
}
namespace k4proto::profile {
template <typename T>
struct ProfileAdaptParams;
}

namespace UserInterface {

class CertProcessor;

/// Where a profile's private key is. A negative index or type: nowhere.
struct ProfileKeyParams {
    std::string storagePath;
    std::string containerName;
    std::int32_t containerIndex = 0;
    std::int32_t storageType = kvr::result::keyInfoNotLoaded;  // StorageType

    bool operator==(const ProfileKeyParams&) const = default;
};

/// What the metadata of a certificate tell of its key. Where they don't: storage type 4, index 0.
KVR_API ProfileKeyParams keyParamsIn(const CertMetadata& metadata);
/// The generation of the gateways that a certificate's key is for: 3 or 4. 0: nobody can tell.
/// Tokens would only with their PIN, and iButtons while they are touched, and nobody is asked for
/// that; a disk may not be plugged in.
KVR_API int keyGeneration(CertProcessor& certificates, const CertMetadata& metadata);

class KVR_API HUI : public Context {
public:
    using ParameterBag = UserInterface::ParameterBag;
    enum class PasswordType { Key, User, OneTime };

    /// Throws std::runtime_error when the command lock cannot be opened.
    HUI();
    HUI(const HUI&) = delete;
    HUI& operator=(const HUI&) = delete;
    virtual ~HUI();

    /// Opens the way to the service. CallbackNotify may be called from here on.
    void initCmdIface();

    /// Runs one command and answers its result. All programs on the machine take turns; a command
    /// that waits for another one longer than 10 seconds answers -16 (stillConnecting if that is
    /// this program's own Connect), as does one that is called by a running command. Never throws.
    int SendCommand(int command, ParameterBag& bag);

    // --- What a program implements
    //
    // Questions answer 0 when the user has answered, and terminatedByUser when the user refuses.
    // `attempts` is how many are left, 0 when that is not to be shown. `store` is whether the
    // answer is to be kept: a proposal at first, then the user's choice.

    /// A message of the service. Runs on a thread of the hub's; while it does, that service's
    /// messages wait, so it may take the time to ask the user. What it has to do:
    ///   - Finish and Session: remember()
    ///   - AskServerTrust, AskServerCert: AllowSrv() or DenySrv()
    ///   - WrongKeyPassword, WrongUserPassword: correctPasswdOnRequest()
    ///   - AskOneTimePassword: the same, then send answerPassword as OneTimePassword
    ///   - AskNewKeyPassword: keep the new password as answerPassword, run ChangeKeyPassword, then
    ///     set passwordAnswerState
    ///   - texts: show them, for instance with printMessage()
    virtual void CallbackNotify(Message& message) = 0;
    /// An imported profile lacks something: `wanted` has these bits.
    static constexpr unsigned int NameWanted = 0x1000;  // into Name, which holds a proposal
    static constexpr unsigned int LoginPasswordWanted = 0x100000;  // into LoginPassword
    /// Into KeyStorageType, KeyStoragePath and Pin.
    static constexpr unsigned int KeyStorageWanted = 0x1000000;
    virtual int fillImportedProfileParams(ParameterBag& bag, unsigned int wanted) = 0;
    /// The root certificate of the gateway, for a profile with login and password.
    virtual int getRootCertForLogin(ParameterBag& bag) = 0;
    /// `pin` is the one that the storage has just refused, or empty.
    virtual int askPin(std::string& pin, bool& store, const std::string& storage) = 0;
    virtual int askPassword(std::string& password, const std::string& prompt, bool isNew,
                            bool mayBeEmpty, unsigned int attempts) = 0;
    /// `offerToStore`: whether the user may choose to have the password stored.
    virtual int askKeyPassword(std::string& password, bool& store, const std::string& container,
                               bool isNew, bool mayBeEmpty, unsigned int attempts,
                               bool offerToStore) = 0;
    virtual int askUserPassword(std::string& password, bool& store, const std::string& login,
                                bool isNew, bool mayBeEmpty, unsigned int attempts) = 0;
    /// 1: yes, 0: no, negative: not answered.
    virtual int askYesNo(const std::string& question, bool inOwnWindow) = 0;
    /// The priority is that of a log record: 3 error, 4 warning, 5 notice, 6 information, 7 debug.
    virtual void displayMessage(const std::string& text, int priority) = 0;
    /// Collects randomness from what the user does. A seed has 40 bytes. poorEntropy: again and
    /// again of low quality.
    virtual int generateEntropy(std::string& seed, int rasVersion) = 0;
    /// Waits until the user has touched the reader with an iButton. False: that did not happen.
    virtual bool isIButtonReady() = 0;
    /// The gateway accepts no more passwords of this user for now.
    virtual void blockingConnect() = 0;
    virtual int askOneTimePassword(std::string&) { return 0; }

    // --- While a connection is being made. From any thread.

    void Cancel() { cancelRequested = true; }  // the command answers terminatedByUser
    void AllowSrv();                           // the gateway's server is trusted
    void DenySrv();
    void Forgive();  // forgets either

    /// Answers the service's question for another password: asks the user, and leaves the answer
    /// where the waiting command finds it.
    void correctPasswdOnRequest(const Message& request, PasswordType type);
    /// Shows that many parts of a text at most.
    void printMessage(unsigned int parts, const Message& message);
    int AppendLog(std::int32_t level, const std::string& text);  // into the service's log

    // --- What a profile needs and has. A name that no profile has gives the answer for "nothing".

    int getKeyStorTypeForProfile(const _Account& profile);     // StorageType; 4: none is known
    int getKeyStorTypeForProfile(const std::string& profile);  // profileNotFound: no such profile
    ProfileKeyParams getKeyParamsForProfile(const _Account& profile);
    ProfileKeyParams getKeyParamsForProfile(const std::string& profile);
    std::string getKeyStorNameForProfile(const _Account& profile);  // to be shown
    std::string getKeyStorNameForProfile(const std::string& profile);
    /// May ask for a token's PIN.
    std::string getKeyContNameForProfile(const _Account& profile);
    std::string getKeyContNameForProfile(const std::string& profile);
    std::string getProfileLogin(const std::string& profile);
    /// 0 or keyInfoNotLoaded.
    int getCertMetaForProfile(const _Account& profile, CertMetadata& metadata);
    int getCertMetaForProfile(const std::string& profile, CertMetadata& metadata);
    int getProfileStatus(const _Account& profile);  // 0: ready; see kvr::messages::profile_status
    std::string formatAsInfo(DistinguishedName name) const;  // a trusted server

    // --- The default profile's password, in a file of its own

    int setDefaultPasswd(const std::string& first, const std::string& second,
                         const KvrParamsStruct& params);
    /// Both empty: none is stored. An empty name stands for the process's real user.
    std::pair<std::string, std::string> getDefaultPasswd(std::string user) const;

    // --- Randomness. The user's seed is collected once a year.

    bool isEntropyEnabled();           // whether this machine collects at all
    bool isEntropyEnabledVerbosely();  // tells the user if not
    bool disableEntropy();             // for everybody and for good
    bool disableEntropyVerbosely();
    /// A result and the seed. Switches collection off when its quality is low again and again.
    std::pair<int, std::string> tryGenerateEntropy(int rasVersion);
    /// 0: valid, 1 to 14: days left, negative: there is no usable seed.
    int checkEntropySeedValidity();
    int updateEntropySeed();
    bool setSeedIntoConnectionRandom();
    int clearVarnakDefPasswords();

    // --- Helpers of the commands and of programs

    static std::vector<std::string> splitStr(const std::string& text, const std::string& delimiter);
    static bool stringContainsOneOf(const std::string& text, const std::string& characters);
    static std::string constructPassString(const std::string& first, const std::string& second);
    static std::string constructPassStringMasked(const std::string& first,
                                                 const std::string& second);
    static std::string constructPassStringEncoded(const std::string& first,
                                                  const std::string& second);
    static int profileDecryptionCodeToStatus(int error);  // of k4proto::profile::Error
    void debugPrintCert(const std::shared_ptr<crypto::x509Cert>& certificate);

    /// Ask for the present password of an imported profile's key, into KeyPassword, and for a new
    /// one, into NewKeyPassword and StorePassword.
    int fillKeyPassParam(ParameterBag& bag, const std::wstring& container, unsigned int attempts);
    int fillNewKeyPassParam(ParameterBag& bag, const std::wstring& container);
    /// Makes an imported profile the default one, after asking if there is another.
    void trySetProfileAsDefault(ParameterBag& bag, const std::string& profile);
    /// 0, -importedWithoutKey, -importedWithoutCertificate or an error code.
    int importK3ProfileFromJson(const k4proto::profile::ProfileAdaptParams<unsigned char>& params,
                                ParameterBag& bag, const nlohmann::json& profile);
    int importK4ProfileFromJson(const k4proto::profile::ProfileAdaptParams<char>& params,
                                ParameterBag& bag, const nlohmann::json& profile);

protected:
    /// Keeps what the messages Finish and Session report, for the command Statistics.
    void remember(const Message& message);

    /// Ends the way to the service, and with it the commands that other threads run: those that
    /// wait for the service or for their turn fail at once. A program calls this first in its
    /// destructor, after it has ended all questions to the user: no message may reach a program
    /// that is half gone.
    void closeCmdIface();

    /// What a waiting Connect sends to the service next. Set it last: the password and the choice
    /// to store it belong to it.
    enum PasswordAnswer : std::int32_t {
        Nothing = -1,
        KeyPasswordChangeDeclined = 0,
        KeyPasswordChanged = 1,
        KeyPasswordCorrected = 2,
        UserPasswordCorrected = 3,
        CorrectionDeclined = 4,
        OneTimePasswordHandled = 5,  // the program itself sends this one
    };
    std::atomic<std::int32_t> passwordAnswerState = Nothing;
    std::atomic<std::shared_ptr<KvrPasswd>> answerPassword;
    std::atomic<bool> storeAnswerPassword = false;

    std::atomic<std::shared_ptr<KvrPasswd>> connectPassword;  // of the last Connect, corrected
    std::atomic<std::shared_ptr<KvrPasswd>> connectPin;

    std::atomic<bool> cancelRequested = false;
    std::atomic<bool> serverAllowed = false;
    std::atomic<bool> serverDenied = false;

    std::mutex stateMutex;  // guards these two
    std::list<session_state> sessionStates;
    std::list<DigitalParameter> results;  // under Param::Result

    std::shared_ptr<CmdIssuer> cfgsIssuer;  // changes of the machine's configuration
    std::shared_ptr<CmdIssuer> cmdmIssuer;  // connections
    std::shared_ptr<CmdIssuer> tlsIssuer;   // TLS gateways

private:
    friend class CmdIssuer;

    // The commands, each in the file that its comment names under core/hub/commands.

    // connect.cpp
    int ConnectHandler(ParameterBag& bag);
    int DisconnectHandler(ParameterBag& bag);
    int StatsHandler(ParameterBag& bag);
    bool keepSecrets(const std::string& password, const std::string& pin);
    int askRightPin(std::string& pin, bool& store, const std::string& storage,
                    const ProfileKeyParams& key);
    int findServer(const _Account& profile, std::string& server);
    int UpdateParameters(const _session_params& params);
    // events.cpp
    int EventsHandler(ParameterBag& bag);
    // addprofile.cpp, modifyprofile.cpp, deleteprofile.cpp
    int AddAccountHandler(ParameterBag& bag);
    int chooseCertificate(const ParameterBag& bag, std::string& chosen);
    int fillSeedInfo(_Account& profile);
    int ModifyAccountHandler(ParameterBag& bag);
    int changeCertificate(const ParameterBag& bag, _Account& profile, const _Account& stored,
                          const std::string& newName);
    void deleteSeed(const _Account& profile);
    int DelAccountHandler(ParameterBag& bag);
    // connections.cpp
    int addConnectionHandler(ParameterBag& bag);
    int modifyConnectionHandler(ParameterBag& bag);
    int delConnectionHandler(ParameterBag& bag);
    // parameters.cpp
    int SetParamHandler(ParameterBag& bag);
    int ResetParamHandler(ParameterBag& bag);
    int chooseDefault(const std::string& profile);
    void storeSecrets(_Account& secrets);
    void announce(const KvrParamsStruct& parameters);
    // certificates.cpp, trustedservers.cpp
    int AddCertHandler(ParameterBag& bag);
    int DelCertHandler(ParameterBag& bag);
    int AddServerHandler(ParameterBag& bag);
    int DelServerHandler(ParameterBag& bag);
    // crls.cpp
    int LoadCrlHandler(ParameterBag& bag);
    int AppendCdpsHandler(ParameterBag& bag);
    int RemoveCdpsHandler(ParameterBag& bag);
    int ModifyCdpsHandler(ParameterBag& bag);
    // settings.cpp
    int SetProxyHandler(ParameterBag& bag);
    int ResetProxyPasswordHandler(ParameterBag& bag);
    int SetGeneralSettingsHandler(ParameterBag& bag);
    int SetGuiSettingsHandler(ParameterBag& bag);
    int SetTlsSettingsHandler(ParameterBag& bag);
    // importprofile.cpp, profileimport.h, importk3profile.cpp, importk4profile.cpp,
    // defaultprofile.cpp
    int importProfileHandler(ParameterBag& bag);
    bool storeAuthorities(const std::vector<char>& bundle);
    class ProfileImport;
    // keypassword.cpp
    int updateKeyPasswdHandler(ParameterBag& bag);
    int updateKeyPasswd(ParameterBag& bag);
    int updateKeyPasswdTls(ParameterBag& bag);
    struct KeyChange;
    int changeKeyPassword(const ParameterBag& bag, KeyChange& change);
    void renewStoredPasswords(const KeyChange& change);
    // storedpasswords.cpp
    int deletePasswdHandler(ParameterBag& bag);
    int deleteAllPasswdHandler(ParameterBag& bag);
    void forgetRefusedPin(const _Account& profile, std::string_view typed);
    void forgetRefusedPassword(const std::string& profile);
    // importkey.cpp, addkeypair.cpp, bindcertificate.cpp
    int importKeyHandler(ParameterBag& bag);
    int appendKeyPairHandler(ParameterBag& bag);
    int appendCertWithKeyMatchingHandler(ParameterBag& bag);
    // tlsservers.cpp
    int saveTLSServerInfoHandler(ParameterBag& bag);
    int deleteTLSServerHandler(ParameterBag& bag);

    // What commands share

    bool acquireLock(int command);
    int dispatch(int command, ParameterBag& bag);

    /// The user's profiles.
    Config profileStore() const;
    std::optional<_Account> findProfile(const std::string& name) const;
    /// The service's result; serviceUnavailable in a program without a way to it.
    static int ask(const std::shared_ptr<CmdIssuer>& issuer, const Message& request);
    int configure(const CfgCommand& command);
    /// Null when the text is longer than a password can be.
    static std::shared_ptr<KvrPasswd> secret(const std::string& text);

    CommandLock commandLock;
    std::atomic<bool> isConnecting = false;  // the command that holds it here is a Connect
    std::atomic<bool> closed = false;        // the way to the service
};

}  // namespace UserInterface
