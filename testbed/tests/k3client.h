// A client of the older gateways: the handshake is the product's, all else is done by hand.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "k3crypto/tests/user.h"
#include "k3proto/ppp/eap.h"
#include "testbed/k3gateway/ppp.h"

class K3Client : PPP::EapObserver {
public:
    using Protocol = k3gateway::Protocol;

    K3Client(std::uint16_t port, int type, User& user)
        : socket_(socket(AF_INET, type, 0)),
          eap_(*this, "client", user, user.cert, certificateFile("root.p7b"), "",
               K3Proto::ProtoVersion::Gost2001) {
        const timeval patience{10, 0};
        setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        sockaddr_in gateway{};
        gateway.sin_family = AF_INET;
        gateway.sin_port = htons(port);
        gateway.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        must(::connect(socket_, reinterpret_cast<sockaddr*>(&gateway), sizeof gateway) == 0,
             "no connection");
        stream_ = type == SOCK_STREAM;
        must(eap_.init() == 1, "the user's key");
    }
    K3Client(const K3Client&) = delete;
    K3Client& operator=(const K3Client&) = delete;
    ~K3Client() { close(socket_); }

    /// All that comes before the first IP packet. Answers what the gateway assigns.
    k3gateway::Wishes connect() {
        negotiate(Protocol::lcp, {{1, "\x05\xdc"}, {5, "self"}});
        while (!session_) eap_.receive(receive(Protocol::eap));
        const std::string unknown(4, '\0');
        return negotiate(Protocol::ipcp, {{3, unknown}, {0x81, unknown}, {0x83, unknown}});
    }

    void send(Protocol protocol, std::string_view content) {
        std::string frame = pack(k3gateway::Frame{protocol, content});
        if (session_) session_->encryptFrame(frame);
        frame.insert(0, 1, session_ ? '\1' : '\0');
        if (stream_)
            frame.insert(0, {'\xaa', 1, static_cast<char>(frame.size()),
                             static_cast<char>(frame.size() >> 8)});
        transferred(::send(socket_, frame.data(), frame.size(), MSG_NOSIGNAL));
    }

    /// What the next frame of this protocol holds. Throws when none comes. Other frames are passed
    /// over.
    std::string receive(Protocol protocol) {
        for (;;) {
            const auto [other, content] = open(receive());
            if (other == protocol) return content;
        }
    }

    /// A frame's protocol and content.
    std::pair<Protocol, std::string> open(std::string bytes) {
        must(!bytes.empty(), "an empty frame");
        const bool encrypted = bytes[0] == 1;
        bytes.erase(0, 1);
        must(!encrypted || (session_ && session_->decryptFrame(bytes)), "cannot decrypt");
        const auto frame = k3gateway::unpackFrame(bytes);
        must(frame && !frame->content.empty(), "no frame");
        if (frame->protocol == Protocol::lcp) lcpCodes += frame->content[0];
        return {frame->protocol, std::string(frame->content)};
    }

    /// The next frame with its flag byte.
    std::string receive() {
        if (!stream_) return read(65536, 0);
        const std::string header = read(4, MSG_WAITALL);
        must(header.size() == 4 && header.starts_with("\xaa\x01"), "no record");
        return read(static_cast<std::uint8_t>(header[2]) | static_cast<std::uint8_t>(header[3])
                                                               << 8,
                    MSG_WAITALL);
    }

    std::string lcpCodes;  // of all packets that have come

private:
    static void must(bool success, const char* what) {
        if (!success) throw std::runtime_error(what);
    }

    std::string read(std::size_t length, int flags) {
        std::string bytes(length, '\0');
        bytes.resize(transferred(recv(socket_, bytes.data(), length, flags)));
        return bytes;
    }

    static std::size_t transferred(ssize_t count) {
        must(count != 0 && (count > 0 || (errno != EPIPE && errno != ECONNRESET)), "closed");
        must(count > 0, "nothing comes");
        return count;
    }

    /// Agrees to all that the gateway wants, and wants what it proposes.
    k3gateway::Wishes negotiate(Protocol protocol, k3gateway::Wishes wishes) {
        using namespace k3gateway;
        unsigned char id = 1;
        send(protocol, pack(Packet{configureRequest, id, pack(wishes)}));
        for (bool agreed = false, gatewayAgreed = false; !agreed || !gatewayAgreed;) {
            const auto packet = unpackPacket(receive(protocol));
            must(packet.has_value(), "no packet");
            if (packet->code == configureRequest) {
                send(protocol, pack(Packet{configureAck, packet->id, packet->data}));
                agreed = true;
            } else if (packet->code == configureAck) {
                must(packet->id == id && packet->data == pack(wishes), "another's answer");
                gatewayAgreed = true;
            } else if (packet->code == configureNak || packet->code == configureReject) {
                must(id < 10, "no end of naks");
                const Wishes answer = unpackWishes(packet->data).value();
                for (const auto& [type, value] : answer) {
                    const auto wish = std::ranges::find(wishes, type, &Wishes::value_type::first);
                    if (packet->code == configureNak)
                        wish->second = value;
                    else
                        wishes.erase(wish);
                }
                send(protocol, pack(Packet{configureRequest, ++id, pack(wishes)}));
            }
        }
        return wishes;
    }

    void sendEap(std::string_view packet) override { send(Protocol::eap, packet); }
    void onAuthSuccess(std::shared_ptr<K3Proto::Session> session) override {
        session_ = std::move(session);
    }
    void onAuthFailed(K3Proto::Error error) override {
        throw std::runtime_error(K3Proto::enumToString(error));
    }
    void onNotify(K3Proto::Error) override {}
    bool givenUp() const override { return false; }

    const int socket_;
    bool stream_ = false;
    PPP::EapNode eap_;
    std::shared_ptr<K3Proto::Session> session_;
};
