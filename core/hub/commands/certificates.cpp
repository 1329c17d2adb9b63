#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::AddCertHandler(ParameterBag&) {
    pending("Adding certificates");
}

int HUI::DelCertHandler(ParameterBag&) {
    pending("Deleting certificates");
}

}  // namespace UserInterface
