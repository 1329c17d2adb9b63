#include "gui/app/executor.h"

#include <QThread>
#include <algorithm>
#include <list>
#include <thread>
#include <utility>

#include "core/config/config.h"
#include "core/users/personals.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/realuser.h"

namespace {

std::unique_ptr<Executor> theInstance;

/// Of the profile whose name begins so. The start itself when there is none.
std::string fullName(const std::string& start) {
    std::list<_Account> profiles;
    Config(Personals(getRealUserName(), {}).CfgPath()).ListAccounts(profiles);
    const auto found = std::ranges::find_if(
        profiles, [&](const _Account& profile) { return profile.name.starts_with(start); });
    return found == profiles.end() ? start : found->name;
}

}  // namespace

Executor* Executor::instance() {
    if (!theInstance) {
        theInstance.reset(new Executor);
        theInstance->initCmdIface();
    }
    return theInstance.get();
}

void Executor::deleteInstance() {
    theInstance.reset();
}

Executor::Executor()
    : tunnels_(
          {.user = getRealUserName(),
           .command = [this](int command, ParameterBag& bag) { return SendCommand(command, bag); },
           .giveUp = [this] { Cancel(); },
           .fullName = fullName,
           .showState =
               [this](Enums::ConnectionState state) {
                   announce(&Executor::changeConnectState, static_cast<int>(state));
               },
           .showFailure = [this](int result) { announce(&Executor::connectionFailed, result); },
           .showService = [this](bool isThere) { announce(&Executor::serviceFound, isThere); },
           .tick = [this] { announce(&Executor::checkAgainstCrlModeChanged); }},
          questions_) {
    username = getRealUserName();
    sending_.setMaxThreadCount(1);  // keeps the order
    cancelling_.setInterval(100);
    connect(&cancelling_, &QTimer::timeout, this, [this] {
        if (!tunnels_.insist()) cancelling_.stop();
    });
}

Executor::~Executor() {
    stop();
}

void Executor::onApplicationInitialized() {
    setSeedIntoConnectionRandom();
    tunnels_.start();
}

void Executor::stop() {
    questions_.close();
    sending_.waitForDone(100);  // what has been said still reaches a service that listens
    closeCmdIface();
    sending_.waitForDone();
    tunnels_.stop();
}

int Executor::run(int command, ParameterBag& bag) {
    return run([&] { return SendCommand(command, bag); });
}

int Executor::run(const std::function<int()>& work) {
    if (QThread::currentThread() != thread()) return work();
    // Once the application quits, nothing may hold up what runs.
    return awaitUndisturbed(work, [this] { stop(); });
}

int Executor::runBeside(int command, ParameterBag& bag) {
    return awaitWork([&] { return SendCommand(command, bag); }, [this] { stop(); });
}

void Executor::ExecuteConnect(const std::string& profile, const KvrSecContainer& password,
                              const KvrSecContainer& pin, bool storePassword, bool storePin,
                              int connectionIndex) {
    if (questions_.isClosed()) return;
    lastAddress_.clear();
    tunnels_.connect({.profile = profile,
                      .password = password,
                      .pin = pin,
                      .storePassword = storePassword,
                      .storePin = storePin,
                      .address = connectionIndex});
}

int Executor::CancelConnect() {
    if (!tunnels_.cancel()) return -1;
    cancelling_.start();
    return 0;
}

void Executor::endTunnel(std::chrono::milliseconds patience) {
    if (!tunnels_.cancel()) return;
    const auto end = std::chrono::steady_clock::now() + patience;
    while (tunnels_.state() != Enums::STATE_FREE && std::chrono::steady_clock::now() < end) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        tunnels_.insist();
    }
}
