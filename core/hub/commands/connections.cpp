#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::addConnectionHandler(ParameterBag&) {
    pending("Adding connections");
}

int HUI::modifyConnectionHandler(ParameterBag&) {
    pending("Modifying connections");
}

int HUI::delConnectionHandler(ParameterBag&) {
    pending("Deleting connections");
}

}  // namespace UserInterface
