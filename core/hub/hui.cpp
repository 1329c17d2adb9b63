#include "core/hub/hui.h"

#include <libintl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "common/installed.h"
#include "core/config/config.h"
#include "core/cryptoloader.h"
#include "core/hub/cfgcommand.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"

namespace UserInterface {

namespace {

/// Whether a program still listens at a socket's path, be it another user's.
bool isInhabited(const std::string& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    const int probe = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool answered =
        connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return answered;
}

/// The service has questions of its own for whoever is at the fixed path, the first program that
/// users start. The others only get replies.
std::shared_ptr<CmdIssuer> tlsGateways(HUI* owner) {
    const std::string service = "/tmp/kvrtlscmdm.soc", own = "/tmp/kvrguicmdm.soc";
    if (!isInhabited(own)) try {
            return std::make_shared<CmdIssuer>(owner, service, own);
        } catch (const std::exception& error) {
            kvr::log::debug("HUI::%s: %s") % "initCmdIface" % error.what();
        }
    return std::make_shared<CmdIssuer>(owner, service);
}

/// Where the translations are.
std::string locales() {
    const char* const built = secure_getenv("KVR_LOCALES");  // of a build that is not installed
    if (built) return built;
    const auto [here, configured] = kvr::installedShares();
    return (exists(here / "locale/ru/LC_MESSAGES/kvr.mo") ? here : configured) / "locale";
}

}  // namespace

HUI::HUI() {
    CryptoLoader::init();
    bindtextdomain("kvr", locales().c_str());
}

HUI::~HUI() {
    closeCmdIface();
    cancelRequested = true;
    commandLock.release();
    CryptoLoader::destroy();
}

void HUI::initCmdIface() {
    closeCmdIface();
    closed = false;
    cfgsIssuer = std::make_shared<CmdIssuer>(this, "/tmp/kvrcfgs.soc");
    cmdmIssuer = std::make_shared<CmdIssuer>(this, "/tmp/kvrcmdm.soc");
    tlsIssuer = tlsGateways(this);
}

void HUI::closeCmdIface() {
    closed = true;
    // Other threads may be using them.
    for (const auto& issuer : {tlsIssuer, cmdmIssuer, cfgsIssuer})
        if (issuer) issuer->Close();
}

// --- commands

int HUI::SendCommand(int command, ParameterBag& bag) try {
    // What the user decides from here on belongs to this connect, also while it waits for its turn.
    if (command == Command::Connect) {
        cancelRequested = false;
        Forgive();
    }
    // These neither touch profiles nor wait for the service. A key's password is changed while a
    // connect holds the lock, when the service has asked for that.
    const bool exempt = command == Command::ImportKey || command == Command::SetGuiSettings ||
                        (command == Command::ChangeKeyPassword && answerPassword.load());
    if (exempt) return dispatch(command, bag);

    if (commandLock.isHeldByThisThread()) return kvr::result::busy;
    if (!acquireLock(command))
        return isConnecting ? kvr::result::stillConnecting : kvr::result::busy;
    const struct Release {
        HUI& hub;
        ~Release() {
            hub.isConnecting = false;
            hub.commandLock.release();
        }
    } release{*this};
    isConnecting = command == Command::Connect;
    {
        const std::lock_guard lock(stateMutex);
        results.clear();
    }
    return dispatch(command, bag);
} catch (const std::exception& error) {
    kvr::log::error("HUI::%s: Exception: %s") % "SendCommand" % error.what();
    return -4;
} catch (...) {
    kvr::log::error("HUI::%s: Exception: %s") % "SendCommand" % "unknown";
    return -4;
}

bool HUI::acquireLock(int command) {
    for (int attempt = 1; attempt <= 10; ++attempt) {
        if (commandLock.tryAcquire()) return true;
        if (attempt % 2)
            kvr::log::debug("HUI::%s: Waiting for lock to free (cmd=%d)") % "SendCommand" % command;
        for (int tenth = 0; tenth < 10; ++tenth) {
            if (closed) return false;
            if (commandLock.tryAcquireFor(std::chrono::milliseconds(100))) return true;
        }
    }
    kvr::log::info("HUI::%s: Failed to obtain lock (cmd=%d)") % "SendCommand" % command;
    return false;
}

int HUI::dispatch(int command, ParameterBag& bag) {
    using Handler = int (HUI::*)(ParameterBag&);
    struct Row {
        int command;
        Handler handler;
        bool modifies = false;  // runs in modify mode only
    };
    static constexpr Row rows[] = {
        {Command::Connect, &HUI::ConnectHandler},
        {Command::Disconnect, &HUI::DisconnectHandler},
        {Command::Statistics, &HUI::StatsHandler},
        {Command::PrintEvents, &HUI::EventsHandler},
        {Command::AddProfile, &HUI::AddAccountHandler, true},
        {Command::DeleteProfile, &HUI::DelAccountHandler, true},
        {Command::ModifyProfile, &HUI::ModifyAccountHandler, true},
        {Command::AddCertificate, &HUI::AddCertHandler},
        {Command::DeleteCertificates, &HUI::DelCertHandler, true},
        {Command::SetParameters, &HUI::SetParamHandler},
        {Command::ResetParameters, &HUI::ResetParamHandler},
        {Command::AddTrustedServer, &HUI::AddServerHandler, true},
        {Command::DeleteTrustedServer, &HUI::DelServerHandler, true},
        {Command::ImportProfile, &HUI::importProfileHandler},
        {Command::AddConnection, &HUI::addConnectionHandler, true},
        {Command::ModifyConnection, &HUI::modifyConnectionHandler, true},
        {Command::DeleteConnection, &HUI::delConnectionHandler, true},
        {Command::ChangeKeyPassword, &HUI::updateKeyPasswdHandler},
        {Command::UpdateCrls, &HUI::LoadCrlHandler},
        {Command::AppendCdps, &HUI::AppendCdpsHandler, true},
        {Command::RemoveCdps, &HUI::RemoveCdpsHandler, true},
        {Command::ModifyCdps, &HUI::ModifyCdpsHandler, true},
        {Command::SetProxy, &HUI::SetProxyHandler, true},
        {Command::SetGeneralSettings, &HUI::SetGeneralSettingsHandler},
        {Command::ImportKey, &HUI::importKeyHandler},
        {Command::SetGuiSettings, &HUI::SetGuiSettingsHandler},
        {Command::DeletePasswords, &HUI::deletePasswdHandler},
        {Command::DeleteAllPasswords, &HUI::deleteAllPasswdHandler},
        {Command::SetTlsSettings, &HUI::SetTlsSettingsHandler},
        {Command::AddKeyPair, &HUI::appendKeyPairHandler},
        {Command::BindCertificate, &HUI::appendCertWithKeyMatchingHandler},
        {Command::ResetProxyPassword, &HUI::ResetProxyPasswordHandler, true},
        {Command::SaveTlsServer, &HUI::saveTLSServerInfoHandler},
        {Command::DeleteTlsServer, &HUI::deleteTLSServerHandler},
    };
    const Row* const row = std::ranges::find(rows, command, &Row::command);
    if (row == std::end(rows)) return kvr::result::invalidParameters;
    if (row->modifies && !Personals::IsModifyMode()) return kvr::result::needsRoot;
    return (this->*row->handler)(bag);
}

Config HUI::profileStore() const {
    return Config(Personals(username, "").CfgPath());
}

// --- the service

int HUI::ask(const std::shared_ptr<CmdIssuer>& issuer, const Message& request) {
    return issuer ? issuer->Put(request) : kvr::result::serviceUnavailable;
}

int HUI::configure(const CfgCommand& command) {
    return ask(cfgsIssuer, command.toMessage());
}

void HUI::remember(const Message& message) {
    const std::lock_guard lock(stateMutex);
    session_state session;
    std::int32_t result;
    if (message.type() == MessageType::Session && message.read(session))
        sessionStates.push_back(session);
    if (message.type() == MessageType::Finish && message.read(result))
        results.push_back({Param::Result, result});
}

// --- what the user decides

void HUI::AllowSrv() {
    serverAllowed = true;
    serverDenied = false;
}

void HUI::DenySrv() {
    serverDenied = true;
    serverAllowed = false;
}

void HUI::Forgive() {
    serverAllowed = false;
    serverDenied = false;
}

// --- texts

std::vector<std::string> HUI::splitStr(const std::string& text, const std::string& delimiter) {
    std::vector<std::string> parts;
    std::size_t begin = 0;
    if (!delimiter.empty())
        for (std::size_t end; (end = text.find(delimiter, begin)) != text.npos;
             begin = end + delimiter.size())
            parts.push_back(text.substr(begin, end - begin));
    parts.push_back(text.substr(begin));
    return parts;
}

bool HUI::stringContainsOneOf(const std::string& text, const std::string& characters) {
    return text.find_first_of(characters) != text.npos;
}

}  // namespace UserInterface
