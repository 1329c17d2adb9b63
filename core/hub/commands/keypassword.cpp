#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::updateKeyPasswdHandler(ParameterBag&) {
    pending("Changing key passwords");
}

int HUI::updateKeyPasswd(ParameterBag&) {
    pending("Changing key passwords");
}

int HUI::updateKeyPasswdTls(ParameterBag&) {
    pending("Changing key passwords");
}

}  // namespace UserInterface
