#include "k4proto/connection/ws_protocol.h"

#include <algorithm>
#include <exception>
#include <string_view>

#include "k4proto/connection/error_category.h"
#include "k4proto/log.h"

namespace k4proto::ws {
namespace {

// Far more than any packet or configuration needs.
constexpr std::size_t longestPayload = 1 << 20;

std::string_view text(std::span<const unsigned char> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

bool known(OpCode opcode) {
    return opcode == OpCode::text || opcode == OpCode::binary ||
           (opcode >= OpCode::close && opcode <= OpCode::pong);
}

/// Why the gateway did not open the websocket.
Errors refusal(const kvr::HttpResponse& answer) {
    if (answer.status() == 401 && !answer.header("X-NeedOTP").empty()) return Errors::NeedOTP;
    if (answer.status() != 403) return Errors::InternalFatalError;
    try {
        const int code = std::stoi(std::string(answer.header("X-Client-Message-Code")));
        return code == 20 ? Errors::WrongOTP : Errors::LoginFail;
    } catch (const std::exception& error) {
        log::error("Can't parse X-Client-Message-Code to int: {}", error.what());
        return Errors::LoginFail;
    }
}

}  // namespace

K4SecContainer generateHandShake(const std::string& host, const K4SecContainer& login,
                                 const K4SecContainer& password, bool otp) {
    std::vector<std::string_view> parts{
        "GET /wskaserv HTTP/1.1\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nHost: ", host,
        "\r\n"};
    const auto add = [&](std::string_view name, const K4SecContainer& value) {
        if (!value.empty())
            parts.insert(parts.end(), {name, text({value.data(), value.size()}), "\r\n"});
    };
    add("UserLogin: ", login);
    add("UserPassword: ", password);
    if (otp) parts.push_back("X-OTP: 1\r\n");
    parts.push_back("\r\n");

    std::size_t length = 0;
    for (const auto part : parts) length += part.size();
    K4SecContainer request;
    request.init(length);
    unsigned char* to = request.data();
    for (const auto part : parts) to = std::ranges::copy(part, to).out;
    return request;
}

void appendFrame(std::vector<unsigned char>& out, OpCode opcode,
                 std::span<const unsigned char> payload) {
    const std::size_t length = payload.size();
    const int lengthBytes = length < 126 ? 0 : length < 65536 ? 2 : 4;
    out.push_back(static_cast<unsigned char>(0x80 | static_cast<int>(opcode)));
    out.push_back(static_cast<unsigned char>(lengthBytes == 0   ? length
                                             : lengthBytes == 2 ? 126
                                                                : 127));
    for (int i = lengthBytes; i-- > 0;) out.push_back(static_cast<unsigned char>(length >> 8 * i));
    out.insert(out.end(), payload.begin(), payload.end());
}

void protocol::feed(std::span<const unsigned char> bytes) {
    if (state_ == State::Closed) return log::error("ws feed in shutdown state : {}", "Closed");
    if (state_ == State::Connecting) bytes = feedHttpResponse(bytes);
    if (state_ == State::Open) feedBinaryData(bytes);
}

/// Answers what follows the gateway's answer: the first frames may come with it.
std::span<const unsigned char> protocol::feedHttpResponse(std::span<const unsigned char> bytes) {
    std::string_view rest = text(bytes);
    if (!answer_.feed(rest)) {
        fail(Errors::InternalFatalError);
    } else if (!answer_.headersComplete()) {
        log::info("WebSocket feedHttpResponse not ready yet");
    } else {
        log::info("WebSocket feedHttpResponse http code : {}", answer_.status());
        if (answer_.status() != 101) {
            fail(refusal(answer_));
        } else if (answer_.complete()) {
            log::debug("ws onEvent {}", "onHttpHandshakeSuccess");
            state_ = State::Open;
        }
    }
    return bytes.last(rest.size());
}

void protocol::feedBinaryData(std::span<const unsigned char> bytes) {
    const bool joined = !pendingTail_.empty();
    if (joined) {
        pendingTail_.insert(pendingTail_.end(), bytes.begin(), bytes.end());
        bytes = pendingTail_;
    }
    while (!bytes.empty()) {
        const auto opcode = static_cast<OpCode>(bytes[0] & 0x0f);
        if (!known(opcode)) return fail(Errors::ServerNotResponding);
        if (bytes.size() < 2) break;
        std::size_t header = 2, length = bytes[1] & 0x7f;
        if (length > 125) {
            header = length == 126 ? 4 : 6;
            if (bytes.size() < header) break;
            length = 0;
            for (std::size_t i = 2; i < header; ++i) length = length << 8 | bytes[i];
            if (length > longestPayload) return fail(Errors::ServerNotResponding);
        }
        if (bytes.size() < header + length) break;
        dispatch(opcode, bytes.subspan(header, length));
        bytes = bytes.subspan(header + length);
    }
    if (joined)
        pendingTail_.erase(pendingTail_.begin(), pendingTail_.end() - bytes.size());
    else
        pendingTail_.assign(bytes.begin(), bytes.end());
}

void protocol::dispatch(OpCode opcode, std::span<const unsigned char> payload) {
    switch (opcode) {
        case OpCode::text:
            return onStringData(std::string(text(payload)));
        case OpCode::binary:
            return onBinaryData(payload.data(), payload.size());
        case OpCode::ping:
            return onPing();
        // Gateways that mean to go close the connection.
        case OpCode::close:
        case OpCode::pong:
            return log::debug("websocketConnectror\tonError {} do ignore",
                              static_cast<int>(opcode));
    }
}

void protocol::fail(Errors error) {
    log::debug("ws onEvent {}", "onError");
    state_ = State::Closed;
    onError(error::fatalCategory.code(error));
}

}  // namespace k4proto::ws
