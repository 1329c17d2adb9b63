#include "core/hub/hui.h"

#include "core/hub/commands/pending.h"

namespace UserInterface {

HUI::HUI() = default;
HUI::~HUI() = default;

void HUI::initCmdIface() {
    pending("The way to the service");
}

void HUI::closeCmdIface() {}

int HUI::SendCommand(int, ParameterBag&) {
    return -4;
}

void HUI::AllowSrv() {
    serverAllowed = true;
    serverDenied = false;
}

void HUI::DenySrv() {
    serverDenied = true;
    serverAllowed = false;
}

void HUI::Forgive() {
    serverAllowed = false;
    serverDenied = false;
}

}  // namespace UserInterface
