#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::AddServerHandler(ParameterBag&) {
    pending("Adding trusted servers");
}

int HUI::DelServerHandler(ParameterBag&) {
    pending("Deleting trusted servers");
}

}  // namespace UserInterface
