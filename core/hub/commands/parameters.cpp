#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::SetParamHandler(const ParameterBag&, bool, bool) {
    pending("Setting parameters");
}

}  // namespace UserInterface
