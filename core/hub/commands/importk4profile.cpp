#include <nlohmann/json.hpp>
#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::importK4ProfileFromJson(const k4proto::profile::ProfileAdaptParams<char>&, ParameterBag&,
                                 const nlohmann::json&) {
    pending("Importing profiles");
}

}  // namespace UserInterface
