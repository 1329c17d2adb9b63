#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::DelAccountHandler(ParameterBag&) {
    pending("Deleting profiles");
}

}  // namespace UserInterface
