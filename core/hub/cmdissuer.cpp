#include "core/hub/cmdissuer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

using namespace std::chrono_literals;

namespace UserInterface {

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto longestSilence = 60s, silenceAfterCancel = 8s;
constexpr std::chrono::milliseconds look = 100ms;  // for what the user has decided
constexpr std::size_t loggedPayload = 512;

/// Payloads without passwords, and without copies of the connect request. Only these are logged.
bool isHarmless(std::int32_t type) {
    switch (type) {
        case MessageType::SaveTlsServer:
        case MessageType::DeleteTlsServer:
        case MessageType::CheckTlsConfig:
        case MessageType::Locale:
        case MessageType::AppendLog:
            return true;
        case MessageType::SetProxy:
            return false;
        default:
            return type >= MessageType::AddCaCert && type <= MessageType::SetTlsSettings;
    }
}

std::string_view loggable(const Message& message) {
    return isHarmless(message.type()) ? message.text().substr(0, loggedPayload) : "";
}

}  // namespace

CmdIssuer::CmdIssuer(HUI* owner, std::string peer, const std::string& ownPath)
    : socket(ownPath, UnixSocket::Peers::Service), peer(std::move(peer)), owner(owner) {
    socket.setTimeout(60000);
    receiver = std::thread([this] { Proc(); });
}

CmdIssuer::~CmdIssuer() {
    Close();
}

void CmdIssuer::Close() {
    owner = nullptr;
    {
        const std::lock_guard lock(repliesMutex);
        ending = true;
    }
    arrived.notify_all();
    socket.shutdown();
    if (receiver.joinable()) receiver.join();
}

// --- requests

int CmdIssuer::Put(const Message& request) {
    const auto own = takeTurn();
    if (!own) return -4;
    Clear();
    const auto start = Clock::now();
    if (Transmit(request, [&] { return !isCancelled(request); }) !=
        static_cast<int>(request.bytes().size())) {
        if (isCancelled(request)) return kvr::result::terminatedByUser;
        // A service that is there but reads nothing may well hold a tunnel.
        return Clock::now() - start < longestSilence / 2 ? kvr::result::serviceUnavailable
                                                         : kvr::result::timedOut;
    }
    Reply reply;
    int failure, reason = 0;
    while ((failure = await(reply, request)) == 0) {
        std::int32_t result = 0;
        switch (reply.message.type()) {
            case MessageType::WrongOneTimePassword:
                reason = kvr::result::wrongOneTimePassword;  // the result would blame the login
                break;
            case MessageType::Finish:
                if (reply.message.text().size() == sizeof result) reply.message.read(result);
                return result < 0 && reason ? reason : result;
            case MessageType::Success:
                return 0;
        }
    }
    return failure;
}

int CmdIssuer::Send(const Message& message) {
    // Somebody who waits still needs the replies.
    if (const std::unique_lock own(turn, std::try_to_lock); own) Clear();
    return Transmit(message);
}

int CmdIssuer::WaitFor(const std::set<int>& types) {
    const auto own = takeTurn();
    if (!own) return -4;
    Reply reply;
    while (await(reply, Message()) == 0)
        if (types.contains(reply.message.type())) return reply.message.type();
    return kvr::result::timedOut;
}

std::unique_lock<std::recursive_mutex> CmdIssuer::takeTurn() {
    {
        const std::lock_guard lock(repliesMutex);
        if (callback == std::this_thread::get_id()) {
            kvr::log::error("CmdIssuer::%s: a callback cannot wait for %s") % "takeTurn" % peer;
            return {};
        }
    }
    return std::unique_lock(turn);
}

/// Whether the user has given a connection up.
bool CmdIssuer::isCancelled(const Message& request) const {
    const HUI* const hub = owner;
    return request.type() == MessageType::Connect && hub && hub->cancelRequested;
}

/// Takes the next reply: 0, or a code when none will come. timedOut: the service has been silent
/// for too long; while the user is being asked something, that time stands still.
int CmdIssuer::await(Reply& reply, const Message& request) {
    auto latest = Clock::now();
    bool cancelled = false;
    for (auto pause = look;;) {
        {
            std::unique_lock lock(repliesMutex);
            arrived.wait_for(lock, pause, [this] { return ending || !replies.empty(); });
            if (ending) return kvr::result::serviceUnavailable;
            if (!replies.empty()) {
                reply = std::move(replies.front());
                replies.pop_front();
                return 0;
            }
            const HUI* const hub = owner;
            const bool asking = callback != std::thread::id() && !(hub && hub->cancelRequested);
            if (asking) latest = Clock::now();
        }
        if (!cancelled && isCancelled(request)) {
            cancelled = true;
            latest = Clock::now();
        }
        if (Clock::now() - latest > (cancelled ? silenceAfterCancel : longestSilence))
            return kvr::result::timedOut;
        if (request.type() == MessageType::Connect) pause = MaintainConnection(request);
        if (pause == 0s) return kvr::result::serviceUnavailable;
    }
}

bool CmdIssuer::Get(Reply& reply) {
    const std::lock_guard lock(repliesMutex);
    if (replies.empty()) return false;
    reply = std::move(replies.front());
    replies.pop_front();
    return true;
}

void CmdIssuer::Clear() {
    const std::lock_guard lock(repliesMutex);
    replies.clear();
}

/// Answers the number of bytes sent.
int CmdIssuer::Transmit(const Message& message, const UnixSocket::Patience& goesOn) {
    if (ending) return 0;
    if (message.type() != MessageType::Statistics)
        kvr::log::debug("CmdIssuer::%s: peer=%s messageType=%d payloadSize=%u payloadString=`%s`") %
            "Transmit" % peer % message.type() % message.Header()->length % loggable(message);
    const std::lock_guard lock(sendMutex);
    Container part;
    part.Init(message.bytes().data(), sizeof(Message::Head));
    const int header = socket.sendTo(part, peer, goesOn);
    if (header < static_cast<int>(sizeof(Message::Head))) return std::max(header, 0);
    part.Init(message.Payload(), message.Header()->length);
    return header + std::max(socket.sendTo(part, peer, goesOn), 0);
}

/// Tells the service what the user has decided while a connect request waits. Answers when to look
/// again; 0: there is no service any more that could be told to give up.
std::chrono::milliseconds CmdIssuer::MaintainConnection(const Message& request) {
    HUI* const hub = owner;
    if (!hub) return look;
    bool isFull = false;  // the service's queue
    const auto goesOn = [&] {
        isFull = true;
        return !isCancelled(request);
    };
    const auto tell = [&](std::int32_t type) {
        Message copy = request;
        copy.Header()->type = type;
        return Transmit(copy, goesOn) > 0;
    };
    if (hub->cancelRequested) return tell(MessageType::Disconnect) || isFull ? 1s : 0s;
    if (hub->serverAllowed) {
        hub->Forgive();
        tell(MessageType::ServerTrusted);
    } else if (hub->serverDenied) {
        hub->Forgive();
        tell(MessageType::ServerRejected);
    }

    const std::int32_t answer = hub->passwordAnswerState;
    if (answer == HUI::Nothing || answer == HUI::OneTimePasswordHandled) return look;
    hub->passwordAnswerState = HUI::Nothing;
    const std::shared_ptr<KvrPasswd> password = hub->answerPassword.exchange(nullptr);
    const auto tellPassword = [&](std::int32_t type) {
        KvrSecContainer plain;
        password->getPasswdContainer(plain);
        hub->connectPassword = password;
        Transmit(Message(type).append(plain).add(std::uint8_t(hub->storeAnswerPassword)), goesOn);
    };
    switch (answer) {
        case HUI::KeyPasswordChanged:
            kvr::log::debug(password ? "password updated, sending..."
                                     : "password nullptr, sending...");
            if (password)
                tellPassword(MessageType::KeyPasswordChanged);
            else
                tell(MessageType::KeyPasswordChangeDeclined);
            break;
        case HUI::KeyPasswordChangeDeclined:
            kvr::log::debug("password change declined, sending...");
            tell(MessageType::KeyPasswordChangeDeclined);
            break;
        case HUI::KeyPasswordCorrected:
            if (!password) break;
            kvr::log::debug("password corrected, sending...");
            tellPassword(MessageType::KeyPassword);
            break;
        case HUI::UserPasswordCorrected:
            if (!password) break;
            kvr::log::debug("user password corrected, sending...");
            tellPassword(MessageType::UserPassword);
            break;
        case HUI::CorrectionDeclined:
            kvr::log::debug("user declined password correction, sending...");
            tell(MessageType::PasswordDeclined);
            break;
    }
    return look;
}

// --- the receiving thread

void CmdIssuer::Proc() {
    while (!ending) {
        Message message;
        if (Receive(message)) Post(message);
    }
}

/// Joins the datagrams of one message. When some are lost, so is their message, but no other.
bool CmdIssuer::Receive(Message& message) {
    Container part, payload;
    std::string from;
    std::size_t missing = 0;
    bool begun = false;
    do {
        if (socket.receiveDatagram(part, from) <= 0) return false;
        const std::size_t size = part.buffer.size();
        // Nobody cuts a payload into pieces as small as a header.
        if (size == sizeof(Message::Head) && missing != size) {
            part.mask();
            Message::Head head;
            std::memcpy(&head, part.buffer.data(), sizeof head);
            message = Message(head.type);
            payload.Init(0);
            missing = head.length;
            begun = missing <= UnixSocket::longestString;
        } else if (begun && size <= missing) {
            payload.buffer.insert(payload.buffer.end(), part.buffer.begin(), part.buffer.end());
            missing -= size;
        } else {
            begun = false;
        }
        if (!begun) missing = 0;
    } while (!begun || missing > 0);
    payload.mask();
    message.append(payload.buffer);
    return true;
}

void CmdIssuer::Post(Message& message) {
    {
        const std::lock_guard lock(repliesMutex);
        callback = std::this_thread::get_id();
    }
    try {
        if (HUI* const hub = owner) hub->CallbackNotify(message);
    } catch (const std::exception& error) {
        kvr::log::error("HUI::%s: Exception: %s") % "CallbackNotify" % error.what();
    } catch (...) {
        kvr::log::error("HUI::%s: Exception: %s") % "CallbackNotify" % "unknown";
    }
    const std::lock_guard lock(repliesMutex);
    callback = {};
    const auto now = Clock::now();
    replies.remove_if([&](const Reply& reply) { return now - reply.time > longestSilence; });
    replies.push_back({now, message});
    arrived.notify_all();
}

}  // namespace UserInterface
