#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/messages.h"

namespace UserInterface {

void HUI::trySetProfileAsDefault(ParameterBag& bag, const std::string& profile) {
    KvrParamsStruct parameters;
    profileStore().GetParams(parameters);
    if (!parameters.defAccount.empty() &&
        askYesNo(kvr::messages::change_default_profile_prompt(parameters.defAccount, profile),
                 false) <= 0)
        return;
    const int result = SetParamHandler(bag);
    displayMessage(result == 0 ? kvr::messages::new_default_profile(profile)
                               : kvr::messages::titled_error_string(result),
                   6);
}

}  // namespace UserInterface
