#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

int HUI::LoadCrlHandler(ParameterBag&) {
    pending("Loading revocation lists");
}

int HUI::AppendCdpsHandler(ParameterBag&) {
    pending("Adding CRL addresses");
}

int HUI::RemoveCdpsHandler(ParameterBag&) {
    pending("Removing CRL addresses");
}

int HUI::ModifyCdpsHandler(ParameterBag&) {
    pending("Changing CRL addresses");
}

}  // namespace UserInterface
