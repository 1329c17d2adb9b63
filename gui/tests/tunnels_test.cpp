#include "gui/app/tunnels.h"

#include <gmock/gmock.h>

#include <chrono>
#include <future>
#include <map>
#include <string>
#include <vector>

#include "core/hub/commands.h"
#include "core/messages/codes.h"
#include "gui/tests/application.h"

namespace {

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using testing::ElementsAre;
using testing::IsEmpty;
using UserInterface::ParameterBag;

const std::string ivan = "ivan@" + std::string(64, 'x');

/// The service tells no more than the first bytes of a long name.
session_state session(SessionStatus status, const std::string& profile, const std::string& user) {
    session_state out = {};
    out.status = status;
    profile.copy(out.profile, sizeof out.profile - 1);
    user.copy(out.user, 64);
    return out;
}

/// The hub and the service behind it.
class TunnelsTest : public testing::Test {
protected:
    TunnelsTest() {
        startApplication();
        questions_ = std::make_unique<Questions>();
        tunnels_ = std::make_unique<Tunnels>(
            Tunnels::Program{
                .user = ivan,
                .command = [this](int command, ParameterBag& bag) { return run(command, bag); },
                .giveUp = [this] { givenUp_ = true; },
                .fullName = [](const std::string& start) { return start + " of the store"; },
                .showState =
                    [this](Tunnels::State state) {
                        const std::lock_guard lock(mutex_);
                        states_.push_back(state);
                    },
                .showFailure =
                    [this](int result) {
                        const std::lock_guard lock(mutex_);
                        failures_.push_back(result);
                    },
                .showService = [this](bool isThere) { hasService_ = isThere; },
                .tick = [] {},
                .pause = std::chrono::milliseconds(10)},
            *questions_);
        tunnels_->start();
    }

    int run(int command, ParameterBag& bag) {
        std::unique_lock lock(mutex_);
        if (command == Command::Statistics) {
            if (statistics_ >= 0) {
                bag.sessions = sessions_;
                bag.numbers = {{Param::Result, 0}};
            }
            ++looks_;
            return statistics_;
        }
        const std::string profile = bag.getStrValue(Param::Name);
        commands_.push_back(command == Command::Disconnect ? "disconnect" : "connect " + profile);
        const auto serve = command == Command::Connect ? connect_ : disconnect_;
        lock.unlock();
        const int result = serve ? serve() : 0;
        lock.lock();
        if (command == Command::Disconnect && result != 0) return result;
        sessions_.clear();
        if (command == Command::Connect && result == 0)
            sessions_ = {session(SessionStatus::Connected, profile, ivan)};
        return result;
    }

    void connect(const std::string& profile) { tunnels_->connect({.profile = profile}); }
    template <typename T>
    T get(const T& value) {
        const std::lock_guard lock(mutex_);
        return value;
    }
    bool awaitState(Tunnels::State state) {
        return await([&] { return tunnels_->state() == state; });
    }
    /// Until the service has been asked once more.
    void awaitLook() {
        const int before = get(looks_);
        EXPECT_TRUE(await([&] { return get(looks_) > before + 1; }));
    }

    std::mutex mutex_;
    std::function<int()> connect_, disconnect_;  // what the service does
    int statistics_ = 0;
    std::list<session_state> sessions_;
    std::vector<std::string> commands_;
    std::vector<int> failures_;
    std::atomic<bool> hasService_ = true;
    std::vector<Tunnels::State> states_;
    int looks_ = 0;
    std::atomic<bool> givenUp_ = false;
    std::unique_ptr<Questions> questions_;
    std::unique_ptr<Tunnels> tunnels_;
};

TEST_F(TunnelsTest, RequestsKeepTheirOrderAndShowAtOnce) {
    connect("a");
    EXPECT_EQ(tunnels_->state(), Enums::STATE_CONNECTING);
    EXPECT_EQ(tunnels_->profile(), "a");
    connect("a");  // a second click
    ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));

    std::atomic<bool> busy = true;
    disconnect_ = [&] {
        while (busy) std::this_thread::yield();
        return 0;
    };
    tunnels_->disconnect();
    connect("b");
    busy = false;
    ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));
    EXPECT_EQ(tunnels_->profile(), "b");
    EXPECT_THAT(get(commands_), ElementsAre("connect a", "disconnect", "connect b"));
    EXPECT_THAT(get(states_), ElementsAre(Enums::STATE_CONNECTING, Enums::STATE_CONNECTED,
                                          Enums::STATE_DISCONNECTING, Enums::STATE_CONNECTING,
                                          Enums::STATE_CONNECTED));
    EXPECT_THAT(get(failures_), IsEmpty());
}

TEST_F(TunnelsTest, ACancelReachesTheConnectionItIsFor) {
    // While the user is asked: the question is refused, also the next one.
    std::promise<void> asked;
    connect_ = [&] {
        for (int i = 0; i < 2; ++i)
            if (questions_->ask<answer::Text>([&] { asked.set_value(); })) return 0;
        return kvr::result::terminatedByUser;
    };
    connect("a");
    auto shown = asked.get_future();
    ASSERT_TRUE(await(
        [&] { return shown.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    EXPECT_TRUE(tunnels_->cancel());
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_THAT(get(states_), ElementsAre(Enums::STATE_CONNECTING, Enums::STATE_DISCONNECTING,
                                          Enums::STATE_FREE));
    EXPECT_FALSE(tunnels_->insist());
    EXPECT_FALSE(tunnels_->cancel()) << "there is nothing to cancel";

    // While the service connects; the command may have missed the first call.
    givenUp_ = false;
    connect_ = [&] {
        while (!givenUp_) std::this_thread::yield();
        givenUp_ = false;
        while (!givenUp_) std::this_thread::yield();
        return kvr::result::terminatedByUser;
    };
    connect("b");
    ASSERT_TRUE(await([&] { return get(commands_).back() == "connect b"; }));
    // Behind it in line: never sent.
    tunnels_->disconnect();
    connect("c");
    EXPECT_TRUE(tunnels_->cancel());
    EXPECT_FALSE(givenUp_);
    givenUp_ = true;
    ASSERT_TRUE(await([&] { return !givenUp_; }));
    givenUp_ = true;
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_THAT(get(commands_), ElementsAre("connect a", "connect b", "disconnect"));
    EXPECT_THAT(get(states_), testing::Not(testing::Contains(Enums::STATE_CONNECTED)));
}

TEST_F(TunnelsTest, NoTunnelStaysAfterACancelThatCameTooLate) {
    connect_ = [&] {
        tunnels_->cancel();
        return 0;
    };
    connect("a");
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_THAT(get(commands_), ElementsAre("connect a", "disconnect"));
}

TEST_F(TunnelsTest, ADisconnectIsNotLostWhileOthersHaveTheirTurn) {
    connect("a");
    ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));
    std::atomic<int> busy = 2;
    disconnect_ = [&] { return busy-- > 0 ? kvr::result::busy : 0; };
    tunnels_->disconnect();
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_EQ(get(states_).size(), 4u) << "it was shown as connected in between";
}

TEST_F(TunnelsTest, ATunnelIsFreeOnlyWhenThatIsKnown) {
    connect("a");
    ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));
    for (const int unknown : {kvr::result::busy, kvr::result::timedOut}) {
        std::unique_lock lock(mutex_);
        statistics_ = unknown;
        lock.unlock();
        awaitLook();
        EXPECT_EQ(tunnels_->state(), Enums::STATE_CONNECTED);
        EXPECT_TRUE(tunnels_->errand()) << "the service may ask when it connects again";
    }
    std::unique_lock lock(mutex_);
    statistics_ = kvr::result::serviceUnavailable;  // there is no service, so there is no tunnel
    lock.unlock();
    EXPECT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_FALSE(tunnels_->errand());
    EXPECT_FALSE(hasService_);
    lock.lock();
    statistics_ = 0;
    lock.unlock();
    EXPECT_TRUE(await([&] { return hasService_.load(); }));
}

TEST_F(TunnelsTest, LongNamesAreKnownByTheirStart) {
    // The service has room for 68 bytes, which may end in the middle of a letter.
    const std::string name = "Офис на Большой Конюшенной улице, второй этаж, бухгалтерия";
    const std::string start = name.substr(0, sizeof session_state::profile - 1);
    connect_ = [&] { return 0; };
    connect(name);
    ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));
    EXPECT_EQ(tunnels_->profile(), name);

    // That of a tunnel which was there before the program is in the store.
    for (const std::string& told : {start, std::string("Офис")}) {
        std::unique_lock lock(mutex_);
        sessions_.clear();
        lock.unlock();
        ASSERT_TRUE(awaitState(Enums::STATE_FREE));
        lock.lock();
        sessions_ = {session(SessionStatus::Connected, told, ivan)};
        lock.unlock();
        ASSERT_TRUE(awaitState(Enums::STATE_CONNECTED));
        EXPECT_EQ(tunnels_->profile(), told == start ? start + " of the store" : told);
    }
}

TEST_F(TunnelsTest, AFailureIsToldAndShown) {
    connect_ = [] { return kvr::result::connectionFailed; };
    connect("a");
    ASSERT_TRUE(awaitState(Enums::STATE_FAILED));
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_THAT(get(failures_), ElementsAre(kvr::result::connectionFailed));
}

TEST_F(TunnelsTest, WhoCallsAConnectionOffHearsOfNoFailure) {
    connect_ = [] { return kvr::result::terminatedByUser; };  // in answer to a question
    connect("a");
    ASSERT_TRUE(awaitState(Enums::STATE_FREE));
    EXPECT_THAT(get(states_), ElementsAre(Enums::STATE_CONNECTING, Enums::STATE_FREE));
    EXPECT_THAT(get(failures_), IsEmpty());
}

/// The service tells of everybody's.
TEST_F(TunnelsTest, TunnelsOfOtherUsersAreNotShown) {
    using enum SessionStatus;
    std::unique_lock lock(mutex_);
    sessions_ = {session(Connected, "of anna", "anna")};
    lock.unlock();
    awaitLook();
    EXPECT_EQ(tunnels_->state(), Enums::STATE_FREE);

    // One's own may have been there before the program, and have lost its gateway by then.
    lock.lock();
    sessions_ = {session(Connected, "of anna", "anna"), session(Reconnecting, "of ivan", ivan)};
    lock.unlock();
    EXPECT_TRUE(awaitState(Enums::STATE_RECONNECTING));
    EXPECT_EQ(tunnels_->profile(), "of ivan");
}

TEST_F(TunnelsTest, WhatHappensIsShownBeforeWhatStands) {
    using enum SessionStatus;
    const std::vector<std::pair<std::vector<SessionStatus>, Tunnels::State>> cases = {
        {{Connected, Connecting}, Enums::STATE_CONNECTING},
        {{Connecting, Reconnecting}, Enums::STATE_RECONNECTING},
        {{Connected, Disconnecting, Reconnecting}, Enums::STATE_DISCONNECTING},
        {{Connected, SessionStatus(7)}, Enums::STATE_CONNECTED},
        {{SessionStatus(7)}, Enums::STATE_FREE},
    };
    for (const auto& [statuses, state] : cases) {
        std::unique_lock lock(mutex_);
        sessions_.clear();
        for (const SessionStatus status : statuses)
            sessions_.push_back(session(status, "office", ivan));
        lock.unlock();
        EXPECT_TRUE(awaitState(state));
        EXPECT_EQ(tunnels_->profile(), state == Enums::STATE_FREE ? "" : "office");
    }
}

}  // namespace
