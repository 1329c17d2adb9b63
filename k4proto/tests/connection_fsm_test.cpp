/*
 * Drives the connection state machine through its stages and checks which event moves it where. A
 * table reaches each stage by a list of events, sends one event more and compares what the
 * callback reports with what getState returns. The other tests cover a reset, copies that share
 * one stage, and the names of stages and events.
 */
#include "k4proto/connection/connection_fsm.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace k4proto;
using namespace k4proto::connection;

namespace {

TEST(ConnectionFsm, EveryEventInEveryStage) {
    using enum Event;
    const std::vector connected{doConnect, SocketConnected, VerifyServerChain, WebsocketOpen};
    const auto after = [&](std::vector<Event> more) {
        more.insert(more.begin(), connected.begin(), connected.end());
        return more;
    };
    // For each event the number of the stage that it leads to.
    const struct {
        std::vector<Event> way;
        std::string_view answers;
    } stages[] = {
        {{doConnect}, "..11.....7.."},
        {{doConnect, SocketConnected}, "....3....7.."},
        {after({requestOtp}), "0........9.."},
        {{doConnect, SocketConnected, VerifyServerChain}, ".....4...7.."},
        {connected, ".2....5..7.."},
        {after({ReciveTextData}), "........67.."},
        {after({ReciveTextData, ConfiguringNetworkComplite}), ".........7.."},
        {{doConnect, DoDisconnect}, "..........98"},
        {{doConnect, DoDisconnect, DoReconnecting}, ".........7.."},
        {{}, "0........9.."},
    };
    // A row's index is the number of its stage, so rows must keep the order of ConnectingStage. In
    // answers the position is the event and the character the next stage: "..11.....7.." means
    // that events 2 and 3 lead from stage 0 to 1, event 9 leads to 7, and the others are ignored.
    for (std::uint32_t stage = 0; stage < std::size(stages); ++stage) {
        const auto& [way, answers] = stages[stage];
        for (std::uint32_t event = 0; event < answers.size(); ++event) {
            SCOPED_TRACE(StateToStr(ConnectingStage(stage)) + " " + EventToStr(Event(event)));
            fsm machine;
            std::string changes;
            machine.setOnStateConnectionChange([&](ConnectingStage now, ConnectingStage before) {
                EXPECT_EQ(machine.getState(), now);  // without a deadlock
                changes = std::to_string(int(before)) + std::to_string(int(now));
            });
            for (const Event step : way) machine.onEvent(step);
            ASSERT_EQ(machine.getState(), ConnectingStage(stage));

            // The events on the way here have left their last change behind.
            changes.clear();
            machine.onEvent(Event(event));
            if (answers[event] == '.') {
                EXPECT_EQ(changes, "");
                EXPECT_EQ(machine.getState(), ConnectingStage(stage));
            } else {
                // A move from 0 to 1 reads "01". In the last row event 9 gives "99": staying in
                // stage 9 is reported there, whereas a dot demands silence.
                EXPECT_EQ(changes, std::to_string(stage) + answers[event]);
            }
        }
    }
}

TEST(ConnectionFsm, ResetTellsNobodyAndCopiesShareTheStage) {
    fsm machine;
    int changes = 0;
    machine.setOnStateConnectionChange([&](auto, auto) { ++changes; });
    machine.onEvent(Event::doConnect);
    fsm copy = machine;
    copy.reset();
    EXPECT_EQ(machine.getState(), ConnectingStage::Idle);
    EXPECT_EQ(changes, 1);
    copy.onEvent(Event::doConnect);
    // The copy carries the callback along, so its event is counted by the same counter.
    EXPECT_EQ(changes, 2);
}

TEST(ConnectionFsm, WhatHasNoNameIsEmpty) {
    // An enumerator may lack a name too; 10 and 12 lie just past the last stage and the last event
    // of the table above.
    EXPECT_EQ(StateToStr(ConnectingStage::OtpRequested), "");
    EXPECT_EQ(StateToStr(ConnectingStage(10)), "");
    EXPECT_EQ(StateToStr(ConnectingStage::Idle), "Idle");
    EXPECT_EQ(EventToStr(Event(12)), "");
    EXPECT_EQ(EventToStr(Event::DoReconnecting), "DoReconnecting");
}

}  // namespace
