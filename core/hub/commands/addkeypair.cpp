#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::appendKeyPairHandler(ParameterBag&) {
    pending("Adding key pairs");
}

}  // namespace UserInterface
