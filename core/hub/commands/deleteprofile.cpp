#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

namespace UserInterface {

int HUI::DelAccountHandler(ParameterBag& bag) {
    std::string name;
    for (const auto& [id, value] : bag.strings)
        if (id == Param::Name || id == Param::Profile) name = value;
    if (name.empty()) return kvr::result::invalidParameters;

    Config config = profileStore();
    KvrParamsStruct parameters;
    config.GetParams(parameters);
    if (parameters.defAccount == name)
        if (const int result = chooseDefault(""))
            displayMessage(kvr::messages::titled_error_string(result), 4);
    _Account profile(name);
    return config.DelAccount(profile) < 0 ? kvr::result::noSuchProfile : 0;
}

}  // namespace UserInterface
