// Connecting, disconnecting, and what the service tells of connections.
#include <algorithm>
#include <array>
#include <memory>

#include "common/wipe.h"
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/keys/keystorage.h"
#include "core/keys/storagesmanager.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

namespace UserInterface {

namespace {

/// With an empty server: whatever the user has connected.
Message disconnectRequest(const std::string& server, const std::string& user) {
    _session_params params;
    params.serverAddress = server;
    std::array<char, 167> requester{};
    user.copy(&requester[69], 65);
    return Message(MessageType::Disconnect).add(params).add(requester);
}

}  // namespace

int HUI::ConnectHandler(ParameterBag& bag) {
    std::string name;
    kvr::WipedText password, pin;
    for (const auto& [id, value] : bag.strings) {
        if (id == Param::Name || id == Param::Profile) name = value;
        if (id == Param::Password) password = value;
        if (id == Param::Pin) pin = value;
    }
    bool storePassword = bag.isParamExists(Param::StorePassword);
    bool storePin = bag.isParamExists(Param::StorePin);
    const int address = bag.lastIntValue(Param::Address);

    // Nothing of the last connect may serve this one: a wrong PIN brings a token closer to being
    // locked.
    if (!keepSecrets(password, pin)) return kvr::result::passwordTooLong;

    const Config config = profileStore();
    KvrParamsStruct parameters;
    config.GetParams(parameters);
    _Account profile(name.empty() ? parameters.defAccount : name);
    if (profile.name.empty() || config.GetAccount(profile) < 0) return kvr::result::profileNotFound;

    const UserConfigStruct& user = profile.userConfig;
    const bool needsPassword = password.empty() && user.password.isEmpty();
    if (user.authType == 0) {
        if (needsPassword) {
            const int result =
                askKeyPassword(password, storePassword, getKeyContNameForProfile(profile), false,
                               false, 0, bag.isParamExists(Param::OfferToStore));
            if (result != 0) return result;
        }
        if (pin.empty() && user.pin.isEmpty() &&
            KeyStorage::needsPin(getKeyStorTypeForProfile(profile))) {
            const int result = askRightPin(pin, storePin, getKeyStorNameForProfile(profile),
                                           getKeyParamsForProfile(profile));
            if (result != 0) return result;
        }
    } else if (user.authType == 1 && needsPassword) {
        const int result = askUserPassword(password, storePassword, user.login, false, false, 0);
        if (result != 0) return result;
    }
    if (!keepSecrets(password, pin)) return kvr::result::passwordTooLong;

    const Message request = Message(MessageType::Connect)
                                .add(std::uint64_t(username.size()))
                                .add(std::uint64_t(profile.name.size()))
                                .append(username)
                                .append(profile.name)
                                .add(std::uint64_t(password.size()))
                                .add(std::uint64_t(pin.size()))
                                .append(password)
                                .append(pin)
                                .add(std::int32_t(address))
                                .add(std::uint8_t(storePassword))
                                .add(std::uint8_t(storePin));
    kvr::log::info("%s") % kvr::messages::connect_command(user.user, profile.name, address);

    const auto forgetAnswer = [this] {
        passwordAnswerState = Nothing;
        answerPassword.store(nullptr);
    };
    forgetAnswer();
    if (cancelRequested) return kvr::result::terminatedByUser;
    const int result = ask(cmdmIssuer, request);
    forgetAnswer();
    if (result == kvr::result::keyStorageNotOpened) forgetRefusedPin(profile, pin);
    if (result == 0 && user.authType == 1) forgetRefusedPassword(profile.name);
    return result;
}

/// Asks until the PIN opens the key's storage: a wrong one would end whatever it is needed for, and
/// the user would have to begin anew. A storage that is missing is left to what follows.
int HUI::askRightPin(std::string& pin, bool& store, const std::string& storage,
                     const ProfileKeyParams& key) {
    for (std::vector<kvr::WipedText> refused;; refused.emplace_back(pin)) {
        if (const int result = askPin(pin, store, storage)) return result;
        // Each try brings the token closer to being locked, and a program may know no other PIN.
        if (std::ranges::count(refused, pin)) return kvr::result::keyStorageNotOpened;
        const std::unique_ptr<KeyStorage> opened(
            KeyStorage::Open(this, key.storagePath, pin, key.storageType));
        if (opened || !StoragesManager::isPluggedIn(key.storageType, key.storagePath)) return 0;
    }
}

/// False when one of them is longer than a password can be.
bool HUI::keepSecrets(const std::string& password, const std::string& pin) {
    const auto keep = [](const std::string& text, auto& slot) {
        slot = text.empty() ? nullptr : secret(text);
        return text.empty() || slot.load();
    };
    const bool passwordFits = keep(password, connectPassword);
    return keep(pin, connectPin) && passwordFits;
}

int HUI::DisconnectHandler(ParameterBag& bag) try {
    std::string server;
    const auto target = std::ranges::find_if(bag.strings, [](const StringParameter& entry) {
        return entry.id == Param::Name || entry.id == Param::Profile || entry.id == Param::Server;
    });
    if (target != bag.strings.end() && target->id == Param::Server) {
        server = target->value;
    } else if (target != bag.strings.end()) {
        _Account profile(target->value);
        if (profileStore().GetAccount(profile) < 0) {
            kvr::log::error("Failed to send disconnect command: Invalid account");
            return kvr::result::profileNotFound;
        }
        if (const int result = findServer(profile, server)) return result;
        if (server.empty()) {
            kvr::log::error("Failed to send disconnect command: Config error");
            return kvr::result::configurationNotRead;
        }
    }
    const int result = ask(cmdmIssuer, disconnectRequest(server, username));
    if (result < 0) kvr::log::error("Failed to send disconnect command");
    return result;
} catch (const std::exception& error) {
    kvr::log::error("Failed to send disconnect command");
    throw;
}

/// Profiles for newer gateways have a list of addresses; the service knows which one it reached.
int HUI::findServer(const _Account& profile, std::string& server) {
    if (profile.connection.params.rasVersion != 4) {
        server = profile.connection.params.serverAddress.text();
        return 0;
    }
    ParameterBag state;
    if (const int result = StatsHandler(state)) return result;
    // The record has no room for the end of a long name.
    const std::string name = profile.name.substr(0, sizeof session_state::profile - 1);
    for (const session_state& session : state.sessions)
        if (session.profile == name && session.user == username) {
            server = session.server;
            return 0;
        }
    return kvr::result::connectionNotFound;
}

int HUI::StatsHandler(ParameterBag& bag) {
    {
        const std::lock_guard lock(stateMutex);
        sessionStates.clear();
        results.clear();
    }
    _session_params params;
    params.serverAddress = bag.lastStrValue(Param::Server);
    const int result = ask(cmdmIssuer, Message(MessageType::Statistics).add(params));

    const std::lock_guard lock(stateMutex);
    if (result < 0 && results.empty()) return result;
    bag.numbers = results;
    bag.sessions = sessionStates;
    return 0;
}

int HUI::UpdateParameters(const _session_params& params) {
    return ask(cmdmIssuer, Message(MessageType::Parameters).add(params));
}

}  // namespace UserInterface
