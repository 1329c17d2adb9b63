// Revocation lists and the addresses that users have added for them. Both belong to the machine.
#include "core/hub/cfgcommand.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"

namespace UserInterface {

int HUI::LoadCrlHandler(ParameterBag& bag) {
    // Loading may be over as soon as the service has accepted the request.
    const auto turn =
        cfgsIssuer ? cfgsIssuer->takeTurn() : std::unique_lock<std::recursive_mutex>();
    const int result = configure({MessageType::UpdateCrls, username, nullptr});
    if (result != 0 || !bag.isParamExists(Param::AwaitCrls)) return result;
    const int end = cfgsIssuer->WaitFor({MessageType::CrlsLoaded, MessageType::CrlsFailed});
    return end == MessageType::CrlsLoaded ? 0 : kvr::result::unknownError;
}

int HUI::AppendCdpsHandler(ParameterBag& bag) {
    auto addresses = nlohmann::json::array();
    for (const auto& [id, value] : bag.strings)
        if (id == Param::CdpUrl) addresses.push_back(value);
    return configure({MessageType::AppendCdps, username, addresses});
}

int HUI::RemoveCdpsHandler(ParameterBag& bag) {
    auto addresses = nlohmann::json::array();
    for (const auto& [id, value] : bag.strings)
        if (id == Param::CdpUrl) addresses.push_back(value);
    for (const auto& [id, value] : bag.numbers)
        if (id == Param::Position) addresses.push_back(value);
    if (addresses.empty()) return kvr::result::invalidParameters;
    return configure({MessageType::RemoveCdps, username, addresses});
}

int HUI::ModifyCdpsHandler(ParameterBag& bag) {
    auto changes = nlohmann::json::array();
    auto text = bag.strings.begin();
    if (bag.numbers.empty()) {
        if (bag.strings.size() % 2) return kvr::result::invalidParameters;
        while (text != bag.strings.end()) {
            const std::string& old = text++->value;
            changes.push_back({old, text++->value});
        }
    }
    for (auto number = bag.numbers.begin();
         number != bag.numbers.end() && text != bag.strings.end(); ++number, ++text)
        if (number->id == Param::Position && text->id == Param::CdpUrl)
            changes.push_back({number->value, text->value});
    if (changes.empty()) return kvr::result::invalidParameters;
    return configure({MessageType::ModifyCdps, username, changes});
}

}  // namespace UserInterface
