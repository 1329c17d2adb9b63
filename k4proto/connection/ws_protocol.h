// The websocket of the gateways, inside TLS. It has the header bits and types of RFC 6455, but no
// keys, masks or fragments, and its long length has 32 bits.
#pragma once

#include <boost/system/error_code.hpp>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "common/proxy/httpresponse.h"
#include "k4proto/k4proto_errors.h"
#include "k4proto/keys/scontainer.h"

namespace k4proto::ws {

enum class OpCode : std::uint8_t { text = 1, binary = 2, close = 8, ping = 9, pong = 10 };

/// Asks the gateway for the websocket. `password` may be a one-time password (`otp`); empty secrets
/// are left out.
K4SecContainer generateHandShake(const std::string& host, const K4SecContainer& login,
                                 const K4SecContainer& password, bool otp);

/// Appends one frame to what will be sent.
void appendFrame(std::vector<unsigned char>& out, OpCode opcode,
                 std::span<const unsigned char> payload);

/// What a gateway expects for each of its pings.
inline constexpr unsigned char pongPayload[] = {1};

/// Takes what the gateway sends, in pieces of any size.
class protocol {
public:
    void feed(std::span<const unsigned char> bytes);

    // Set them before the first piece. They run inside feed().
    std::function<void(const unsigned char*, std::size_t)> onBinaryData;
    std::function<void(const std::string&)> onStringData;
    std::function<void()> onPing;
    /// At most once; what comes later is dropped. The category is ws::error::fatalCategory.
    std::function<void(const boost::system::error_code&)> onError;

private:
    enum class State {
        Connecting,  // the answer to the request is awaited
        Open,        // frames are
        Closed,      // nothing is any more
    };

    std::span<const unsigned char> feedHttpResponse(std::span<const unsigned char> bytes);
    void feedBinaryData(std::span<const unsigned char> bytes);
    void dispatch(OpCode opcode, std::span<const unsigned char> payload);
    void fail(Errors error);

    State state_ = State::Connecting;
    kvr::HttpResponse answer_;
    std::vector<unsigned char> pendingTail_;  // the start of a frame whose end has not come yet
};

}  // namespace k4proto::ws
