#include "k3proto/ppp/automaton.h"

#include <gmock/gmock.h>

#include <map>
#include <span>
#include <sstream>

using namespace PPP;

namespace {

struct Row {
    Event event;
    const char* cells;
};

// RFC 1661, chapter 4.1, without the marks of its options.
constexpr Row rfc[] = {
    {Event::up, "2 irc,scr/6 - - - -   - - - -"},
    {Event::down, "- - 0 tls/1 0 1   1 1 1 tld/1"},
    {Event::open, "tls/1 1 irc,scr/6 3 5 5   6 7 8 9"},
    {Event::close, "0 tlf/0 2 2 4 4   irc,str/4 irc,str/4 irc,str/4 tld,irc,str/4"},
    {Event::timeout, "- - - - str/4 str/5   scr/6 scr/6 scr/8 -"},
    {Event::lastTimeout, "- - - - tlf/2 tlf/3   tlf/3 tlf/3 tlf/3 -"},
    {Event::goodRequest, "- - sta/2 irc,scr,sca/8 4 5   sca/8 sca,tlu/9 sca/8 tld,scr,sca/8"},
    {Event::badRequest, "- - sta/2 irc,scr,scn/6 4 5   scn/6 scn/7 scn/6 tld,scr,scn/6"},
    {Event::ack, "- - sta/2 sta/3 4 5   irc/7 scr/6 irc,tlu/9 tld,scr/6"},
    {Event::nak, "- - sta/2 sta/3 4 5   irc,scr/6 scr/6 irc,scr/8 tld,scr/6"},
    {Event::terminateReq, "- - sta/2 sta/3 sta/4 sta/5   sta/6 sta/6 sta/6 tld,zrc,sta/5"},
    {Event::terminateAck, "- - 2 3 tlf/2 tlf/3   6 6 8 tld,scr/6"},
    {Event::unknownCode, "- - scj/2 scj/3 scj/4 scj/5   scj/6 scj/7 scj/8 scj/9"},
    {Event::softReject, "- - 2 3 4 5   6 6 8 9"},
    {Event::hardReject, "- - tlf/2 tlf/3 tlf/2 tlf/3   tlf/3 tlf/3 tlf/3 tld,irc,str/5"},
    {Event::echo, "- - 2 3 4 5   6 7 8 ser/9"},
};

// Where this automaton is another one.
constexpr Row differences[] = {
    {Event::open, ". . . - - - . . . -"},       {Event::reopen, "- - - 3 5 5 - - - 9"},
    {Event::ack, "0 1 . . . . . . . ."},        {Event::nak, "0 1 . . . . . . . ."},
    {Event::softReject, ". . . . . . . 7 . ."},
};

// How to get into each state.
const std::vector<Event> ways[] = {
    {},
    {Event::open},
    {Event::up},
    {Event::open, Event::up, Event::lastTimeout},
    {Event::open, Event::up, Event::close},
    {Event::open, Event::up, Event::close, Event::reopen},
    {Event::open, Event::up},
    {Event::open, Event::up, Event::ack},
    {Event::open, Event::up, Event::goodRequest},
    {Event::open, Event::up, Event::goodRequest, Event::ack},
};

struct Recorder : Fsm::Actions {
    void act(Action action) override {
        static constexpr const char* names[] = {"?",   "tlu", "tld", "tls", "tlf", "irc", "zrc",
                                                "scr", "sca", "scn", "str", "sta", "scj", "ser"};
        if (!actions.empty()) actions += ",";
        actions += names[static_cast<int>(action)];
    }
    std::string actions;
};

TEST(Automaton, FollowsTheRfcButForItsDifferences) {
    std::map<Event, std::vector<std::string>> expected;
    for (const auto& row : {std::span<const Row>(rfc), std::span<const Row>(differences)}) {
        for (const auto& [event, text] : row) {
            auto& cells = expected[event];
            cells.resize(10);
            std::istringstream stream(text);
            for (std::string cell; auto& old : cells)
                if (stream >> cell && cell != ".") old = cell;
        }
    }
    ASSERT_EQ(expected.size(), 17u);

    for (const auto& [event, cells] : expected) {
        for (int state = 0; state < 10; ++state) {
            Recorder recorder;
            Fsm fsm("test", recorder);
            for (const Event step : ways[state]) fsm.handle(step);
            ASSERT_EQ(static_cast<int>(fsm.state()), state);
            recorder.actions.clear();
            fsm.handle(event);

            std::string cell = recorder.actions;
            if (!cell.empty()) cell += "/";
            cell += std::to_string(static_cast<int>(fsm.state()));
            const std::string wanted = cells[state] == "-" ? std::to_string(state) : cells[state];
            EXPECT_EQ(cell, wanted) << "event " << static_cast<int>(event) << ", state " << state;
        }
    }
}

}  // namespace
