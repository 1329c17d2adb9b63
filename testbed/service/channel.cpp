#include "testbed/service/channel.h"

#include "core/log/log.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr std::uint32_t headerSize = 8;

}  // namespace

Channel::Channel(const std::string& path, Handler handler)
    : socket_(path), handler_(std::move(handler)), thread_([this] { run(); }) {}

Channel::~Channel() {
    running_ = false;
    socket_.shutdown();
    thread_.join();
}

void Channel::run() {
    Container datagram;
    std::string from;
    uid_t user;
    while (running_) {
        if (socket_.receiveDatagram(datagram, from, &user) <= 0 || from.empty()) continue;
        try {
            take(senderAt(from, user), datagram);
        } catch (const std::exception& error) {
            kvr::log::error("Message to %s: %s") % socket_.path() % error.what();
        }
    }
}

/// Those who have not written for a while are forgotten, unless something still needs them.
Channel::Sender& Channel::senderAt(const std::string& path, uid_t user) {
    const auto now = steady_clock::now();
    std::erase_if(senders_, [&](const auto& entry) {
        const auto& [client, type, missing, content, latest] = entry.second;
        return client->gone() || (now - latest > 60s && client.use_count() == 1);
    });
    Sender& sender = senders_[path];
    const bool isNew =
        !sender.client || !sender.client->isAt(path) || sender.client->user() != user;
    if (isNew) sender.client = std::make_shared<Client>(path, user);
    if (isNew || now - sender.latest > 60s) sender.missing = 0;
    sender.latest = now;
    return sender;
}

void Channel::take(Sender& sender, Container& datagram) {
    std::vector<unsigned char>&part = datagram.buffer, &content = sender.content.buffer;
    // Nobody cuts contents into pieces as small as a header: the rest of the last one is lost.
    if (part.size() == headerSize && sender.missing != headerSize) {
        datagram.mask();
        Reader header(part);
        sender.type = header.number<std::uint32_t>();
        sender.missing = header.number<std::uint32_t>();
        sender.content.Init(0);
        // Whoever wants to know will find such a message too short. Its datagrams are no headers.
        if (sender.missing > UnixSocket::longestString) sender.missing = 0;
        content.reserve(sender.missing);  // growing would leave copies behind
    } else if (part.size() <= sender.missing) {
        content.insert(content.end(), part.begin(), part.end());
        sender.missing -= static_cast<std::uint32_t>(part.size());
    } else {
        sender.missing = 0;
        return;
    }
    if (sender.missing > 0) return;
    sender.content.mask();
    handler_(sender.client, sender.type, Reader(content));
    sender.content.Init(0);
}

}  // namespace service
