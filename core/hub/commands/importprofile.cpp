#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::importProfileHandler(ParameterBag&) {
    pending("Importing profiles");
}

int HUI::fillKeyPassParam(ParameterBag&, const std::wstring&, unsigned int) {
    pending("Importing profiles");
}

int HUI::fillNewKeyPassParam(ParameterBag&, const std::wstring&) {
    pending("Importing profiles");
}

int HUI::profileDecryptionCodeToStatus(int) {
    pending("Importing profiles");
}

void HUI::debugPrintCert(const std::shared_ptr<crypto::x509Cert>&) {
    pending("Importing profiles");
}

}  // namespace UserInterface
