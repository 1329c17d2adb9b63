#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::deletePasswdHandler(ParameterBag&) {
    pending("Deleting stored passwords");
}

void HUI::deleteAllPasswdHandler() {
    pending("Deleting stored passwords");
}

}  // namespace UserInterface
