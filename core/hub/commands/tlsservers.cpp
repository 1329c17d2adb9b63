#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::saveTLSServerInfoHandler(const ParameterBag&) {
    pending("TLS servers");
}

int HUI::deleteTLSServerHandler(const ParameterBag&) {
    pending("TLS servers");
}

}  // namespace UserInterface
