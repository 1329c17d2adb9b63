#include "core/hub/cmdissuer.h"

#include "core/hub/commands/pending.h"

namespace UserInterface {

CmdIssuer::CmdIssuer(HUI*, std::string, const std::string&) {
    pending("The way to the service");
}
CmdIssuer::~CmdIssuer() = default;
int CmdIssuer::Put(const Message&) {
    return -1080;
}
int CmdIssuer::Send(const Message&) {
    return 0;
}
int CmdIssuer::WaitFor(const std::set<int>&) {
    return -1022;
}
bool CmdIssuer::Get(Reply&) {
    return false;
}
void CmdIssuer::Clear() {}

}  // namespace UserInterface
