#include "testbed/service/channel.h"

#include <malloc.h>

#include "core/log/log.h"
#include "core/users/rights.h"
#include "platform/account.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr std::uint32_t headerSize = 8, longestMessage = 4 << 20;
constexpr std::size_t mostSenders = 16;  // of one user, save root

/// Some users have thousands of numbers for their containers. All without an account are one.
uid_t whose(uid_t user) {
    return platform::Account(user) ? user : -1;
}

}  // namespace

Channel::Channel(const std::string& path, Handler handler)
    : socket_(path), handler_(std::move(handler)), thread_([this] { run(); }) {}

Channel::~Channel() {
    running_ = false;
    socket_.shutdown();
    thread_.join();
}

void Channel::run() {
    kvr::keepToOwnMounts();
    Container datagram;
    std::string from;
    uid_t user;
    // Everybody's requests wait in one line. The time that a user's take he pays back fourfold, and
    // with a debt of half a minute he is not heard: others get their turn. It never exceeds a
    // minute: perhaps only his home was slow.
    std::map<uid_t, steady_clock::time_point> debts;  // when they are paid
    while (running_) {
        if (socket_.receiveDatagram(datagram, from, &user) <= 0 || from.empty()) continue;
        const auto now = steady_clock::now();
        auto& paid = debts[whose(user)];
        if (user != 0 && paid > now + 30s) continue;
        waitedForOthers = {};
        try {
            take(senderAt({from, user}), datagram);
        } catch (const std::exception& error) {
            kvr::log::error("Message to %s: %s") % socket_.path() % error.what();
        }
        const auto end = steady_clock::now();
        paid = std::min(std::max(paid, now) + 4 * (end - now - waitedForOthers), end + 60s);
    }
}

/// Forgets those who are gone, or have not written for a while, unless something still needs them.
/// A user may have some senders, and the one that has been idle for longest makes room for another.
void Channel::makeRoomFor(const Address& address) {
    const auto now = steady_clock::now();
    const auto isIdle = [](const Sender& sender) { return sender.client.use_count() == 1; };
    std::erase_if(senders_, [&](const auto& entry) {
        const Sender& sender = entry.second;
        return sender.client->gone() || (isIdle(sender) && now - sender.latest > 60s);
    });
    if (address.second == 0 || senders_.contains(address)) return;
    const uid_t user = whose(address.second);
    std::size_t count = 0;
    auto oldest = senders_.end();
    for (auto entry = senders_.begin(); entry != senders_.end(); ++entry) {
        if (whose(entry->first.second) != user) continue;
        ++count;
        if (isIdle(entry->second) &&
            (oldest == senders_.end() || entry->second.latest < oldest->second.latest))
            oldest = entry;
    }
    if (count < mostSenders) return;
    if (oldest == senders_.end()) throw std::runtime_error("its user waits for too much already");
    senders_.erase(oldest);
}

Channel::Sender& Channel::senderAt(const Address& address) {
    makeRoomFor(address);
    const auto& [path, user] = address;
    const auto now = steady_clock::now();
    Sender& sender = senders_[address];
    const bool isNew = !sender.client || !sender.client->isAt(path);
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
        if (sender.missing > longestMessage) sender.missing = 0;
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
    malloc_trim(0);  // users can make it read much
}

}  // namespace service
