#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::EventsHandler(ParameterBag&) {
    pending("Printing events");
}

}  // namespace UserInterface
