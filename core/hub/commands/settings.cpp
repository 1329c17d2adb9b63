#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::SetProxyHandler(ParameterBag&) {
    pending("Proxy settings");
}

int HUI::ResetProxyPasswordHandler() {
    pending("Proxy settings");
}

int HUI::SetGeneralSettingsHandler(ParameterBag&) {
    pending("General settings");
}

int HUI::SetGuiSettingsHandler(ParameterBag&) {
    pending("GUI settings");
}

int HUI::SetTlsSettingsHandler(ParameterBag&) {
    pending("TLS settings");
}

}  // namespace UserInterface
