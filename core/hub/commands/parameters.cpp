// What profiles start from, and which of them is the default one.
#include <algorithm>

#include "core/config/config.h"
#include "core/hub/commands/sessionparams.h"
#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

namespace UserInterface {

int HUI::SetParamHandler(ParameterBag& bag) {
    Config config = profileStore();
    KvrParamsStruct parameters;
    config.GetParams(parameters);

    // The kind of password that the profile takes is known only for one that the bag names.
    std::uint32_t passwordKind = 0;
    const auto name = std::ranges::find_if(bag.strings, [](const StringParameter& entry) {
        return entry.id == Param::Name || entry.id == Param::Profile;
    });
    if (name != bag.strings.end()) {
        parameters.defAccount = name->value;
        _Account profile(name->value);
        if (!profile.name.empty()) {
            if (config.GetAccount(profile) < 0) return kvr::result::noSuchProfile;
            if (profile.userConfig.authType == 0) passwordKind = _Account::KeyPassword;
            if (profile.userConfig.authType == 1) passwordKind = _Account::UserPassword;
        }
    }
    for (const auto& [id, value] : bag.strings)
        if (id == Param::KeyStorage) parameters.key = value;
    for (const DigitalParameter& number : bag.numbers) setNumber(parameters.params, number);

    _Account secrets(parameters.defAccount);
    const std::string &password = bag.lastStrValue(Param::Password),
                      &pin = bag.lastStrValue(Param::Pin);
    const bool fit = secrets.userConfig.password.assign(KvrSecContainer(password)) &&
                     secrets.userConfig.pin.assign(KvrSecContainer(pin));
    if (!password.empty()) secrets.presentMask |= passwordKind;
    if (!pin.empty()) secrets.presentMask |= _Account::KeyPin;
    if (!fit) return kvr::result::passwordTooLong;

    config.SetParams(parameters);
    if (!secrets.name.empty()) storeSecrets(secrets);
    announce(parameters);
    return 0;
}

/// Into a profile, of which the record holds nothing else. The command goes on when that fails.
void HUI::storeSecrets(_Account& secrets) {
    int result = -4;
    try {
        result = profileStore().ModifyAccount(secrets, "", false);
    } catch (const std::exception& error) {
        kvr::log::error("%s") % error.what();
    }
    if (result == 0) return;
    const std::string text = kvr::messages::error_string(result);
    kvr::log::error("<%s> %s") % username % text;
    displayMessage(text, 4);
}

/// An empty name: none is.
int HUI::chooseDefault(const std::string& profile) {
    ParameterBag bag;
    bag.setParam(Param::Profile, profile);
    return SetParamHandler(bag);
}

int HUI::ResetParamHandler(ParameterBag&) {
    const KvrParamsStruct defaults;
    profileStore().SetParams(defaults);
    announce(defaults);
    return 0;
}

/// Profiles inherit from the parameters, so the service is told of all of them. One that does not
/// answer is not asked again: that takes a minute each time.
void HUI::announce(const KvrParamsStruct& parameters) {
    const auto tell = [this](const _session_params& params) {
        const int result = UpdateParameters(params);
        return result != kvr::result::timedOut && result != kvr::result::serviceUnavailable;
    };
    if (!tell(parameters.params)) return;
    std::list<_Account> profiles;
    profileStore().ListAccounts(profiles);
    for (const _Account& profile : profiles)
        if (!tell(profile.connection.params)) return;
}

}  // namespace UserInterface
