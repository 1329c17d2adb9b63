#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

void HUI::trySetProfileAsDefault(const ParameterBag&, const std::string&) {
    pending("Choosing the default profile");
}

}  // namespace UserInterface
