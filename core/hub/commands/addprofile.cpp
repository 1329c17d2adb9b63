#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::AddAccountHandler(ParameterBag&) {
    pending("Adding profiles");
}

int HUI::fillSeedInfo(_Account&, int) {
    pending("Seeds of profiles");
}

}  // namespace UserInterface
