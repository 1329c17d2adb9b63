// The addresses of both ends of the tunnel, and the DNS servers behind it.
#pragma once

#include "k3proto/ppp/negotiation.h"

namespace PPP {

class IpcpObserver {
public:
    virtual void sendIpcp(std::string_view packet) = 0;
    virtual void onIpcpOpened() = 0;
    /// For now: the gateway may want to negotiate again.
    virtual void onIpcpClosing() = 0;
    virtual void onIpcpClosed() = 0;

protected:
    ~IpcpObserver() = default;
};

class IpcpNode : public Negotiation {
public:
    IpcpNode(IpcpObserver& observer, Timers& timers, const Times& times);

    void open();
    /// The link is gone, if there was one.
    void down();

    // 0 is none.
    std::uint32_t address() const;
    std::uint32_t peerAddress() const { return peerAddress_; }
    std::uint32_t primaryDns() const;
    std::uint32_t secondaryDns() const;

private:
    std::optional<Options> readOptions(std::string_view bytes) const override;
    Options wishes() override { return own_; }
    Options corrections(const Options& theirs) override;
    void onCorrected(const Options& options) override;
    void onRejected(const Options& options) override;

    void sendPacket(const Packet& packet) override { observer_.sendIpcp(pack(packet)); }
    void onUp() override { observer_.onIpcpOpened(); }
    void onDown() override { observer_.onIpcpClosing(); }
    void onFinished() override { observer_.onIpcpClosed(); }

    IpcpObserver& observer_;
    Options own_;  // what the gateway has assigned; 0: it may still do so
    std::uint32_t peerAddress_ = 0;
};

}  // namespace PPP
