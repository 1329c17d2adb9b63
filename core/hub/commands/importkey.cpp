#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::importKeyHandler(ParameterBag&) {
    pending("Importing keys");
}

}  // namespace UserInterface
