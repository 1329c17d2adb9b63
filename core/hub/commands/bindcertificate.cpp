#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::appendCertWithKeyMatchingHandler(ParameterBag&) {
    pending("Binding certificates to keys");
}

}  // namespace UserInterface
