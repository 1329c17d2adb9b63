#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::ModifyAccountHandler(ParameterBag&) {
    pending("Modifying profiles");
}

}  // namespace UserInterface
