#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::ConnectHandler(ParameterBag&) {
    pending("Connecting");
}

int HUI::DisconnectHandler(ParameterBag&) {
    pending("Disconnecting");
}

int HUI::StatsHandler(ParameterBag&) {
    pending("Statistics");
}

int HUI::UpdateParameters(const _session_params&) {
    pending("Announcing parameters");
}

}  // namespace UserInterface
