#include "core/log/server.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstring>
#include <map>
#include <optional>

namespace kvr::log {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

/// Anybody may send, and begin many records at once.
constexpr std::uint32_t longestPart = 1 << 20;

struct Record {
    int priorityAndFacility = 0;
    std::string text, header;
};

/// The beginning of a record. Its parts come in fixed order, each masked as a whole.
class Beginning {
public:
    enum State { incomplete, complete, broken };

    State add(const Container& datagram) {
        latest = steady_clock::now();
        part_.buffer.insert(part_.buffer.end(), datagram.buffer.begin(), datagram.buffer.end());
        if (part_.buffer.size() < size_) return incomplete;
        if (part_.buffer.size() > size_) return broken;
        part_.mask();
        const State state = finishPart();
        part_.Init(0);
        return state;
    }

    Record record;
    steady_clock::time_point latest;

private:
    enum Part { code, textLength, text, headerLength, header };

    State finishPart() {
        switch (expected_) {
            case code:
                record.priorityAndFacility = static_cast<int>(number());
                return expect(textLength, sizeof(std::uint32_t));
            case textLength:
                return number() == 0 ? broken : expect(text, number());
            case text:
                record.text = line();
                return expect(headerLength, sizeof(std::uint32_t));
            case headerLength:
                return number() == 0 ? complete : expect(header, number());
            case header:
                record.header = line();
        }
        return complete;
    }

    State expect(Part part, std::uint32_t size) {
        expected_ = part;
        size_ = size;
        return size <= longestPart ? incomplete : broken;
    }

    /// A record that could begin a line could pass for somebody else's.
    std::string line() const {
        std::string text(part_.buffer.begin(), part_.buffer.end());
        std::ranges::replace(text, '\n', ' ');
        return text;
    }

    std::uint32_t number() const {
        std::uint32_t value;
        std::memcpy(&value, part_.buffer.data(), sizeof value);
        return value;
    }

    Part expected_ = code;
    std::uint32_t size_ = sizeof(std::uint32_t);
    Container part_;
};

/// Keeps the records of several senders apart. Anybody may send, so what it keeps is bounded.
class Inbox {
public:
    /// Adds the sender's next datagram, and gives the record that it completes.
    std::optional<Record> add(const std::string& sender, const Container& datagram) {
        makeRoomFor(sender);
        Beginning& beginning = beginnings_[sender];
        const Beginning::State state = beginning.add(datagram);
        if (state == Beginning::incomplete) return {};
        auto finished = beginnings_.extract(sender);
        if (state == Beginning::broken) return {};
        return std::move(finished.mapped().record);
    }

private:
    void makeRoomFor(const std::string& sender) {
        const auto now = steady_clock::now();
        std::erase_if(beginnings_,
                      [&](const auto& entry) { return now - entry.second.latest > 60s; });
        if (beginnings_.size() < 16 || beginnings_.contains(sender)) return;
        beginnings_.erase(std::min_element(
            beginnings_.begin(), beginnings_.end(),
            [](const auto& a, const auto& b) { return a.second.latest < b.second.latest; }));
    }

    std::map<std::string, Beginning> beginnings_;
};

}  // namespace

Server::Server(const std::string& path, std::shared_ptr<Target> target)
    : socket_(path), target_(std::move(target)), thread_([this] { run(); }) {}

Server::~Server() {
    running_ = false;
    socket_.shutdown();
    thread_.join();
}

void Server::run() {
    Inbox inbox;
    Container datagram;
    std::string sender;
    while (running_) {
        if (socket_.receiveDatagram(datagram, sender) < 0) {
            const int error = errno;
            if (!running_) break;
            debug("Failed to receive log message: #%d (%s)") % -error % std::strerror(error);
            continue;
        }
        try {
            const auto record = inbox.add(sender, datagram);
            if (record && target_)
                target_->write(record->priorityAndFacility, record->text, record->header);
        } catch (const std::exception&) {
            // The record is lost. A line about it might come back here.
        }
    }
}

}  // namespace kvr::log
