// The link to the gateway: both sides agree on how to talk, ask each other whether they are still
// there, and say good-bye.
#pragma once

#include "k3proto/enums.h"
#include "k3proto/ppp/framing.h"
#include "k3proto/ppp/negotiation.h"

namespace PPP {

class LcpObserver {
public:
    virtual void sendLcp(std::string_view packet) = 0;
    virtual void onLcpOpened() = 0;
    /// An open link goes down. The reason is UnknownError unless there is a better one.
    virtual void onLcpClosing(K3Proto::Error reason) = 0;
    /// The last call.
    virtual void onLcpClosed(K3Proto::Error reason) = 0;

protected:
    ~LcpObserver() = default;
};

class LcpNode : public Negotiation {
public:
    /// The gateway may ask for no other authentication.
    LcpNode(LcpObserver& observer, Proto authentication, Timers& timers, const Times& times);

    void open();
    void close(K3Proto::Error reason = K3Proto::Error::UnknownError);
    /// From now on a gateway that answers nothing ends the connection.
    void startEcho();

private:
    std::optional<Options> readOptions(std::string_view bytes) const override;
    Options wishes() override;
    Options corrections(const Options& theirs) override;
    void onCorrected(const Options& options) override { onRejected(options); }
    void onRejected(const Options& options) override;

    void sendPacket(const Packet& packet) override { observer_.sendLcp(pack(packet)); }
    void onUp() override { observer_.onLcpOpened(); }
    void onDown() override;
    void onFinished() override;
    void onNoAnswer() override { setReason(K3Proto::Error::ServerNotResponding); }
    void onTerminated() override;
    void receiveOther(const Packet& packet) override;
    void sendEchoReply() override { sendMagic(echoReply, lastId()); }

    void sendMagic(std::uint8_t code, std::uint8_t id);
    void setReason(K3Proto::Error reason);

    LcpObserver& observer_;
    const Proto authentication_;
    const Times& times_;
    Timer echo_;
    int echoes_ = 0;           // that may still go without an answer
    std::uint32_t magic_ = 0;  // whoever receives it from the other side hears himself
    K3Proto::Error reason_ = K3Proto::Error::UnknownError;
};

}  // namespace PPP
