#include "k3proto/ppp/ipcp.h"

#include <utility>

#include "k3crypto/log.h"

namespace PPP {
namespace {

constexpr std::uint8_t compression = 2, ipAddress = 3, firstDns = 0x81, secondDns = 0x83;
constexpr OptionKind known[] = {{compression, 4}, {ipAddress, 4}, {firstDns, 4}, {secondDns, 4}};
constexpr std::uint32_t vanJacobson = 0x002d;

std::uint32_t valueOf(const Options& options, std::uint8_t type) {
    const auto found = options.find(type);
    return found == options.end() ? 0 : found->second.value;
}

}  // namespace

IpcpNode::IpcpNode(IpcpObserver& observer, Timers& timers, const Times& times)
    : Negotiation({"IPCP", codeReject, 5}, timers, times), observer_(observer) {}

void IpcpNode::open() {
    own_ = {{ipAddress, u32(0)}, {firstDns, u32(0)}, {secondDns, u32(0)}};
    peerAddress_ = 0;
    handle(Event::open);
    handle(Event::up);
}

void IpcpNode::down() {
    if (state() == State::initial) return;
    stopTimer();
    handle(Event::down);
    handle(Event::close);
}

std::uint32_t IpcpNode::address() const {
    return valueOf(own_, ipAddress);
}

std::uint32_t IpcpNode::primaryDns() const {
    return valueOf(own_, firstDns);
}

std::uint32_t IpcpNode::secondaryDns() const {
    return valueOf(own_, secondDns);
}

std::optional<Options> IpcpNode::readOptions(std::string_view bytes) const {
    auto options = unpackOptions(bytes, known);
    if (!options) return {};
    if (const auto found = options->find(compression); found != options->end()) {
        Option& option = found->second;
        if (option.value >> 16 != vanJacobson) return {};
        option = u16(option.value & 0xffff);  // gateways know the refusal by its short form
    }
    return options;
}

Options IpcpNode::corrections(const Options& theirs) {
    Options corrected;
    for (const auto& [type, option] : theirs)
        if (type == compression || option.value == 0) corrected[type] = option;
    if (const auto address = valueOf(theirs, ipAddress))
        peerAddress_ = address;
    else
        corrected[ipAddress] = u32(0);  // it knows best
    return corrected;
}

void IpcpNode::onCorrected(const Options& options) {
    static constexpr std::pair<std::uint8_t, const char*> names[] = {
        {ipAddress, "IP"}, {firstDns, "PrimaryDns"}, {secondDns, "SecondaryDns"}};
    for (const auto& [type, name] : names) {
        const auto own = own_.find(type);
        if (const auto value = valueOf(options, type); value && own != own_.end()) {
            Log::inf("IPCP: peer provided us with the %s", name);
            own->second.value = value;
        }
    }
    if (options.contains(ipAddress) && !valueOf(options, ipAddress))
        Log::err("IPCP: peer should've sent us the IP!");
}

void IpcpNode::onRejected(const Options& options) {
    for (const auto type : {firstDns, secondDns})
        if (options.contains(type) && !valueOf(options, type)) own_.erase(type);
    Log::err("IPCP: we cannot offer any better options, sorry");
}

}  // namespace PPP
