#include "gui/app/tunnels.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "core/hub/commands.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "gui/shared/texts.h"

using UserInterface::ParameterBag;
namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

/// Several tunnels may be in several states: what happens is shown before what stands.
Tunnels::State combine(const std::list<session_state>& sessions) {
    constexpr std::array order = {
        std::pair(SessionStatus::Disconnecting, Enums::STATE_DISCONNECTING),
        std::pair(SessionStatus::Reconnecting, Enums::STATE_RECONNECTING),
        std::pair(SessionStatus::Connecting, Enums::STATE_CONNECTING),
        std::pair(SessionStatus::Connected, Enums::STATE_CONNECTED),
    };
    for (const auto& [status, state] : order)
        if (std::ranges::any_of(sessions, [&](const auto& s) { return s.status == status; }))
            return state;
    return Enums::STATE_FREE;
}

template <std::size_t Size>
std::string text(const char (&field)[Size]) {
    return {field, strnlen(field, Size)};
}

}  // namespace

Tunnels::Tunnels(Program program, Questions& questions)
    : program_(std::move(program)), questions_(questions) {}

void Tunnels::start() {
    thread_ = std::thread([this] { run(); });
}

void Tunnels::stop() {
    {
        const std::lock_guard lock(mutex_);
        stopped_ = true;
    }
    changed_.notify_all();
    if (thread_.joinable()) thread_.join();
}

void Tunnels::connect(Connection connection) {
    const std::lock_guard lock(mutex_);
    const Request* before = last();
    if (before && before->kind == Request::Connect && !before->cancelled &&
        before->connection.profile == connection.profile)
        return;
    profile_ = connection.profile;
    show(Enums::STATE_CONNECTING);
    enqueue({.kind = Request::Connect,
             .connection = std::move(connection),
             .errand = std::make_shared<Questions::Errand>()});
}

void Tunnels::disconnect() {
    const std::lock_guard lock(mutex_);
    const Request* before = last();
    if (before && before->kind == Request::Disconnect) return;
    kvr::log::debug("Signal disconnect is needed");
    if (errand_) questions_.end(*errand_);
    show(Enums::STATE_DISCONNECTING);
    enqueue({.kind = Request::Disconnect});
}

bool Tunnels::cancel() {
    {
        const std::lock_guard lock(mutex_);
        if (state_ == Enums::STATE_FREE) return false;
        Request* request = last();
        if (request && request->kind == Request::Connect) {
            kvr::log::debug("Cancel inprogress connection/disconnection");
            request->cancelled = true;
            questions_.end(*request->errand);
            if (request == running_) program_.giveUp();
            show(Enums::STATE_DISCONNECTING);
            return true;
        }
    }
    disconnect();
    return true;
}

bool Tunnels::insist() {
    const std::lock_guard lock(mutex_);
    if (!running_ || !running_->cancelled) return false;
    program_.giveUp();
    return true;
}

void Tunnels::noteQuestion() {
    const std::lock_guard lock(mutex_);
    if (state_ == Enums::STATE_CONNECTED) show(Enums::STATE_RECONNECTING);
}

void Tunnels::post(std::function<void()> work) {
    const std::lock_guard lock(mutex_);
    enqueue({.kind = Request::Other, .work = std::move(work)});
}

Tunnels::State Tunnels::state() const {
    const std::lock_guard lock(mutex_);
    return state_;
}

std::string Tunnels::profile() const {
    const std::lock_guard lock(mutex_);
    return profile_;
}

session_state Tunnels::session() const {
    const std::lock_guard lock(mutex_);
    return session_;
}

std::shared_ptr<Questions::Errand> Tunnels::errand() const {
    const std::lock_guard lock(mutex_);
    return errand_;
}

/// The service tells no more than the first bytes of a long name.
std::string Tunnels::connectedProfile() const {
    const std::string told = text(session_.profile);
    if (told.size() + 1 < sizeof session_.profile) return told;
    return profile_.starts_with(told) ? profile_ : program_.fullName(told);
}

/// The last one that is about tunnels.
Tunnels::Request* Tunnels::last() {
    const auto found = std::find_if(requests_.rbegin(), requests_.rend(),
                                    [](const Request& r) { return r.kind != Request::Other; });
    return found == requests_.rend() ? nullptr : &*found;
}

void Tunnels::show(State state) {
    if (std::exchange(state_, state) != state) program_.showState(state);
}

void Tunnels::enqueue(Request request) {
    requests_.push_back(std::move(request));
    changed_.notify_all();
}

void Tunnels::run() {
    std::unique_lock lock(mutex_);
    while (!stopped_) {
        Failure failure;
        while (!stopped_ && !requests_.empty()) {
            carryOutFirst(lock, failure);
            requests_.pop_front();
        }
        if (stopped_) return;

        lock.unlock();
        program_.tick();
        watch(failure);
        lock.lock();
        changed_.wait_for(lock, program_.pause, [this] { return stopped_ || !requests_.empty(); });
    }
}

void Tunnels::carryOutFirst(std::unique_lock<std::mutex>& lock, Failure& failure) {
    Request& request = requests_.front();
    if (request.cancelled) return;
    if (request.errand) errand_ = request.errand;
    running_ = &request;
    lock.unlock();
    const int result = carryOut(request);
    lock.lock();
    running_ = nullptr;

    if (request.kind == Request::Other) return;
    failure = {};
    if (request.kind == Request::Disconnect) {
        // Other programs had their turn all the time. The tunnel has to go none the less.
        if (result == kvr::result::busy)
            requests_.insert(std::next(requests_.begin()), {request.kind});
        return;
    }
    if (result >= 0) {
        // The service was done before it heard of the cancel.
        if (request.cancelled)
            requests_.insert(std::next(requests_.begin()), {.kind = Request::Disconnect});
        return;
    }
    // Nobody waits any more for the answers to what is still being asked.
    questions_.end(*request.errand);
    errand_ = std::make_shared<Questions::Errand>();
    failure.counts = !request.cancelled && result != kvr::result::terminatedByUser;
    if (failure.counts) program_.showFailure(failure.shown = result);
}

int Tunnels::carryOut(const Request& request) {
    switch (request.kind) {
        case Request::Connect: {
            const Questions::For errand(request.errand);
            return make(request.connection);
        }
        case Request::Disconnect: {
            kvr::log::debug("Send disconnect command");
            ParameterBag none;
            return program_.command(Command::Disconnect, none);
        }
        case Request::Other:
            request.work();
    }
    return 0;
}

int Tunnels::make(const Connection& connection) {
    ParameterBag bag;
    const auto add = [&](int id, const std::string& text) {
        if (!text.empty()) bag.strings.push_back({id, text});
    };
    add(Param::Name, connection.profile);
    add(Param::Password, plain(connection.password));
    add(Param::Pin, plain(connection.pin));
    if (connection.storePassword) bag.setParam(Param::StorePassword, 1);
    bag.setParam(Param::OfferToStore, 1);
    if (connection.storePin) bag.setParam(Param::StorePin, 1);
    if (connection.address != -1) bag.setParam(Param::Address, connection.address);

    kvr::log::debug("Send connect command");
    return program_.command(Command::Connect, bag);
}

void Tunnels::watch(Failure failure) {
    ParameterBag bag;
    const int result = program_.command(Command::Statistics, bag);
    if (result >= 0 && bag.numbers.empty()) failure.counts = false;
    const bool hasService = result != kvr::result::serviceUnavailable;
    if (std::exchange(hasService_, hasService) != hasService) program_.showService(hasService);

    const std::lock_guard lock(mutex_);
    for (const auto& [id, code] : bag.numbers) {
        if (id != Param::Result || code == 0) continue;
        failure.counts = true;
        if (std::exchange(failure.shown, code) != code) program_.showFailure(code);
    }
    bag.sessions.remove_if([this](const session_state& session) {
        constexpr std::size_t told = 64;  // bytes of a long name
        return std::strncmp(session.user, program_.user.c_str(), told) != 0;
    });
    if (!bag.sessions.empty()) session_ = bag.sessions.front();
    const State now = combine(bag.sessions);

    // The state of a later request shows already.
    if (!requests_.empty()) return;
    if (now != Enums::STATE_FREE) {
        if (profile_.empty() || (now == Enums::STATE_CONNECTED && state_ != now))
            profile_ = connectedProfile();
        show(now);
    } else if (failure.counts) {
        show(Enums::STATE_FAILED);
    } else if (result >= 0 || result == kvr::result::serviceUnavailable) {
        errand_.reset();
        profile_.clear();
        show(Enums::STATE_FREE);
    }
    // Otherwise nobody knows, and a tunnel may well be up.
}
