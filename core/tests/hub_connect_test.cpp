// Connections: what the service is asked and told, whatever the user decides meanwhile.
#include <future>
#include <thread>

#include "core/messages/codes.h"
#include "core/tests/hub.h"

namespace {

using namespace std::literals;
using service::Client;
using service::Tell;
using testing::_;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Heard = ServiceSocket::Heard;

// A using-declaration cannot bring in a static member of a class, so a lambda gives the template
// its short name.
constexpr auto bytes = [](const auto& value) { return ServiceSocket::bytes(value); };

std::string connectRequest(const std::string& profile, const std::string& password,
                           const std::string& end) {
    // The lengths of both names come before the names, then the password's length and a zero, with
    // eight bytes for each number on a 64-bit machine. For "office", "typed" and an end of six
    // bytes that makes 16 + 10 + 16 + 5 + 6 = 53 bytes.
    return bytes(std::uint64_t(4)) + bytes(profile.size()) + "ivan" + profile +
           bytes(password.size()) + bytes(std::uint64_t(0)) + password + end;
}

std::string passwordRequest(std::uint32_t attempts, const std::string& profile) {
    // The numbers have four bytes here, unlike those in the connect request, so the casts matter.
    return bytes(attempts) + bytes(std::uint32_t(profile.size())) + profile;
}

struct ConnectTest : HubTest {
    FrontEnd hub;
    Bag office = bagOf({{Param::Name, "office"}});
};

TEST_F(ConnectTest, AsksForWhatTheProfileLacks) {
    addProfile("office");
    addProfile("home", "stored");
    ServiceSocket service("/tmp/kvrcmdm.soc");
    // The stored password is empty, so the user is asked. The refusal ends the command before it
    // matters that the hub has no way to the service yet.
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::terminatedByUser);
    hub.answer = [](const std::string&) { return "typed"; };
    hub.storeAnswers = true;
    EXPECT_EQ(hub.SendCommand(Command::Connect, office),
              kvr::result::serviceUnavailable);  // there is no way to the service
    hub.initCmdIface();
    // Drops the two questions so far. That a third one follows shows that the failed attempt
    // stored no password, although storeAnswers was set.
    hub.asked.clear();

    const std::string anyAddress = bytes(std::int32_t(-1));
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), 0);
    EXPECT_THAT(hub.asked, ElementsAre("password of ivan@office"));
    // The zero is appended as a character, because a string literal would end at it and add
    // nothing.
    EXPECT_THAT(
        service.heard(),
        ElementsAre(Heard(100, connectRequest("office", "typed", anyAddress + "\1" + '\0'))));

    // Profile wins over Name. The stored password is not part of the request: its length is 0, and
    // the user is not asked either.
    Bag home = bagOf({{Param::Name, "office"}, {Param::Profile, "home"}},
                     {{Param::Address, 2}, {Param::StorePin, 0}});
    EXPECT_EQ(hub.SendCommand(Command::Connect, home), 0);
    EXPECT_THAT(
        service.heard(),
        ElementsAre(Heard(100, connectRequest("home", "", bytes(std::int32_t(2)) + '\0' + "\1"))));

    Bag unknown = bagOf({{Param::Name, "nowhere"}}), none;
    EXPECT_EQ(hub.SendCommand(Command::Connect, unknown), kvr::result::profileNotFound);
    EXPECT_EQ(hub.SendCommand(Command::Connect, none),
              kvr::result::profileNotFound);  // nor is there a default profile
    // One of the errors that the hub finds by itself: as with the unknown profile, nothing reaches
    // the service.
    office.setParam(Param::Password, std::string(66, 'x'));
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::passwordTooLong);
    EXPECT_THAT(service.heard(), IsEmpty());
}

TEST_F(ConnectTest, BringsDecisionsToTheService) {
    addProfile("office", "old");
    // The service's side of the conversation: 100 is answered with the trust question, 109 with a
    // password question that has 2 attempts left, 114 with one that has 0, and 116 with the final
    // result.
    ServiceSocket service("/tmp/kvrcmdm.soc", [](Client& client, const Heard& message) {
        switch (message.first) {
            case MessageType::Connect:
                return client.tell(Tell::TrustQuestion, "trust it?");
            case MessageType::ServerTrusted:
                return client.tell(Tell::UserPasswordQuestion, passwordRequest(2, "office"));
            case MessageType::UserPassword:
                return client.tell(Tell::UserPasswordQuestion, passwordRequest(0, "office"));
            default:
                return ServiceSocket::finish(client, kvr::result::authenticationFailed);
        }
    });
    hub.initCmdIface();
    hub.answer = [](const std::string& question) {
        return question == "trust it?" ? "yes" : "new";
    };
    hub.storeAnswers = true;
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::authenticationFailed);
    // The suffix keeps both zeros, at which a plain literal would end. The same bytes go along
    // with 100, 109 and 116, while 114 brings the new password and a byte of 1.
    const std::string request = connectRequest("office", "", bytes(std::int32_t(-1)) + "\0\0"s);
    EXPECT_THAT(service.heard(), ElementsAre(Heard(100, request), Heard(109, request),
                                             Heard(114, "new\1"), Heard(116, request)));
    // With 0 attempts left the user is not asked again, and the hub declines by itself with 116.
    EXPECT_THAT(hub.asked, ElementsAre("trust it?", "password of ivan@office, 2 left"));
    EXPECT_THAT(hub.shown,
                ElementsAre("4 Authentication error", "4 Authentication error", "blocked"));
}

TEST_F(ConnectTest, AWrongOneTimePasswordIsNotBlamedOnTheLogin) {
    addProfile("office", "right");
    int result = kvr::result::authenticationFailed;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](Client& client, const Heard&) {
        // This notice comes before the final result and only refines a failure:
        // authenticationFailed becomes wrongOneTimePassword, but 0 stays 0.
        client.tell(Tell::WrongOneTimePassword);
        ServiceSocket::finish(client, result);
    });
    hub.initCmdIface();
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::wrongOneTimePassword);
    result = 0;
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), 0) << "the second one was right";
}

TEST_F(ConnectTest, APasswordThatTheGatewayRefusedIsNotTriedAgain) {
    ServiceSocket service("/tmp/kvrcmdm.soc", [](Client& client, const Heard& message) {
        // The question names a profile that this test does not add. It is the connecting profile
        // whose password is at stake.
        if (message.first == MessageType::Connect)
            client.tell(Tell::UserPasswordQuestion, passwordRequest(2, "office"));
        else
            ServiceSocket::succeed(client, message);
    });
    hub.initCmdIface();
    // A gateway may also refuse the right one for a while.
    for (const std::string typed : {"another", "stored"}) {
        // The typed text is also the name of the profile, so each round has a profile of its own
        // with the same stored password.
        addProfile(typed, "stored");
        hub.answer = [&](const std::string&) { return typed; };
        Bag bag = bagOf({{Param::Name, typed}});
        EXPECT_EQ(hub.SendCommand(Command::Connect, bag), 0);
        // "another" was accepted in place of the stored password, which is then gone from the
        // profile. In the second round the user types the stored one itself, so that it stays.
        EXPECT_EQ((profile(typed).presentMask & _Account::UserPassword) != 0, typed == "stored");
    }
}

TEST_F(ConnectTest, DeclinesWhatCannotBeAnswered) {
    addProfile("office", "old");
    // In turn: no payload at all, then eight bytes of 0xff, which announce a name far longer than
    // the data, then a proper question to which the user's answer is too long. Each is declined
    // with 116.
    std::vector<std::string> questions = {"", bytes(std::uint64_t(-1)),
                                          passwordRequest(1, "office")};
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](Client& client, const Heard&) {
        // Each 116 brings the next question. After the third one none is left, and the command
        // ends with 0.
        if (questions.empty()) return ServiceSocket::finish(client, 0);
        client.tell(Tell::UserPasswordQuestion, questions.front());
        questions.erase(questions.begin());
    });
    hub.initCmdIface();
    hub.answer = [](const std::string&) { return std::string(66, 'x'); };
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), 0);
    EXPECT_THAT(service.heard(),
                ElementsAre(Pair(100, _), Pair(116, _), Pair(116, _), Pair(116, _)));
}

TEST_F(ConnectTest, GetsItsOwnResultOnly) {
    addProfile("office", "old");
    std::thread other;
    ServiceSocket service("/tmp/kvrcmdm.soc", [](Client& client, const Heard& message) {
        if (message.first == MessageType::Connect) client.tell(Tell::TrustQuestion, "trust it?");
        if (message.first == MessageType::ServerRejected)
            ServiceSocket::finish(client, kvr::result::invalidGatewayChain);
        if (message.first == MessageType::AppendLog) ServiceSocket::finish(client, 0);
    });
    hub.initCmdIface();
    hub.answer = [&](const std::string&) {
        // This runs on the thread that receives the service's messages. Waiting here for a result
        // would keep that result from arriving, so the call returns -4 instead.
        EXPECT_EQ(hub.AppendLog(6, "from the thread that has to hear the result"), -4);
        other = std::thread([&] { EXPECT_EQ(hub.AppendLog(6, "meanwhile"), 0); });
        // Gives the other thread time to make its call while Connect is still open. Its request is
        // nevertheless heard last, after 110, and each of the two gets its own result.
        std::this_thread::sleep_for(50ms);
        return "no";
    };
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::invalidGatewayChain);
    // Has to come before heard(), because the other request may still be on its way.
    other.join();
    EXPECT_THAT(service.heard(), ElementsAre(Pair(100, _), Pair(110, _), Pair(106, _)));
}

TEST_F(ConnectTest, IsCancelledAtAnyTime) {
    addProfile("office");
    ServiceSocket service("/tmp/kvrcmdm.soc", [this](Client& client, const Heard& message) {
        // Cancels while SendCommand is waiting. The hub then sends 101 with the payload of the
        // connect request, and the command ends with the service's answer to that.
        if (message.first == MessageType::Connect) hub.Cancel();
        if (message.first == MessageType::Disconnect)
            ServiceSocket::finish(client, kvr::result::terminatedByUser);
    });
    hub.initCmdIface();
    hub.answer = [&](const std::string&) { return "typed"; };
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::terminatedByUser);
    const auto heard = service.heard();
    ASSERT_EQ(heard.size(), 2);
    EXPECT_EQ(heard[1], Heard(101, heard[0].second));

    // The service may be gone by then.
    std::optional<ServiceSocket> dying;
    std::promise<void> asked;
    // Gives no reply, so the command is still waiting when the socket goes. A promise takes one
    // value only, so a second message would throw.
    dying.emplace("/tmp/kvrcmdm.soc", [&](Client&, const Heard&) { asked.set_value(); });
    std::thread user([&] {
        asked.get_future().wait();
        // The order matters: the request has arrived, the service goes, and then the user cancels
        // with nobody left to hear it. The command has to return without a final result.
        dying.reset();
        hub.Cancel();
    });
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::serviceUnavailable);
    user.join();

    // While the user is being asked, nothing has been sent yet. Other requests change nothing.
    ServiceSocket configuration("/tmp/kvrcfgs.soc");
    hub.answer = [&](const std::string&) {
        hub.Cancel();
        // This request goes to the other socket and succeeds. If it wiped out the cancellation,
        // "typed" would be accepted and the connect request sent after all.
        EXPECT_TRUE(hub.disableEntropy());
        return "typed";
    };
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::terminatedByUser);
    EXPECT_THAT(service.heard(), IsEmpty());
}

TEST_F(ConnectTest, IsGivenUpSoonWhenTheServiceHangs) {
    addProfile("office", "old");
    const UnixSocket hanging("/tmp/kvrcmdm.soc");  // reads nothing, and has room for ten datagrams
    hub.initCmdIface();
    std::thread user([&] {
        // Waits for the request, so that the cancellation meets a command that has already sent
        // it.
        ASSERT_EQ(hanging.waitForData(10, 0), 1);
        hub.Cancel();
    });
    const auto start = std::chrono::steady_clock::now();
    // Cancelling alone does not end a command that gets no answer, so a time limit has to. The
    // test allows 12 seconds.
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::timedOut);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 12s);
    user.join();

    // By now there is no room for another request either.
    user = std::thread([&] {
        // There is no datagram to wait for this time, as the request does not get through. The
        // pause lets the command begin first.
        std::this_thread::sleep_for(200ms);
        hub.Cancel();
    });
    EXPECT_EQ(hub.SendCommand(Command::Connect, office), kvr::result::terminatedByUser);
    // Still counted from the first start, so the second command has at least one second for
    // itself.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 13s);
    user.join();
}

/// Texts are cut to their fields, in which they end with a zero.
session_state sessionOf(const std::string& user, const std::string& profile,
                        const std::string& server) {
    // Zeros everywhere to begin with. copy() adds no zero of its own, but it is kept from the last
    // byte, which therefore ends the text.
    session_state session{};
    user.copy(session.user, sizeof session.user - 1);
    profile.copy(session.profile, sizeof session.profile - 1);
    server.copy(session.server, sizeof session.server - 1);
    return session;
}

TEST_F(ConnectTest, StatisticsAreCompleteWhenTheCommandReturns) {
    ServiceSocket service("/tmp/kvrcmdm.soc", [](Client& client, const Heard&) {
        client.tell(Tell::Session, bytes(sessionOf("ivan", "office", "10.0.0.1")));
        ServiceSocket::finish(client, -5);
    });
    hub.initCmdIface();
    // Repeated, because a command that returned before the session was taken in would fail only
    // now and then.
    for (int i = 0; i < 1000; ++i) {
        Bag state = bagOf({{Param::Server, "10.0.0.1"}}, {{Param::Result, 7}});
        ASSERT_EQ(hub.SendCommand(Command::Statistics, state), 0);
        ASSERT_EQ(state.sessions.size(), 1);
        ASSERT_EQ(state.numbers.size(), 1);
        // The 7 is replaced and not joined by a second number. The service's -5 ends up here,
        // while the command itself returns 0.
        ASSERT_EQ(state.getIntValue(Param::Result), -5);
    }
}

TEST_F(ConnectTest, DisconnectsByServerOrProfile) {
    std::string longest;
    // Two bytes each in UTF-8, so 70 in all. sessionOf() cuts what its field cannot hold, and the
    // hub must still find the session by the full name.
    for (int i = 0; i < 35; ++i) longest += "я";
    addProfile("office");
    addProfile("idle");
    addProfile(longest);
    _Account older("older");
    older.connection.params.rasVersion = 3;
    older.connection.address = "10.0.0.3";
    older.presentMask = _Account::RasVersion | _Account::ServerAddress;
    ASSERT_EQ(store().AddAccount(older), 0);
    EXPECT_EQ(hub.SendCommand(Command::Disconnect, office),
              kvr::result::serviceUnavailable);  // nobody knows where to
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](Client& client, const Heard& message) {
        if (message.first == MessageType::Statistics)
            for (const auto& session :
                 {sessionOf("anna", "office", "10.0.0.1"), sessionOf("ivan", "office", "10.0.0.2"),
                  sessionOf("ivan", longest, "10.0.0.4")})
                client.tell(Tell::Session, bytes(session));
        ServiceSocket::finish(client, 0);
    });
    hub.initCmdIface();

    const struct {
        Bag bag;
        int result;
        std::string server;
    } cases[] = {
        {{}, 0, ""},
        {bagOf({{Param::Server, "10.0.0.9"}, {Param::Name, "office"}}), 0, "10.0.0.9"},
        {bagOf({{Param::Profile, "older"}}), 0, "10.0.0.3"},
        {bagOf({{Param::Name, "office"}}), 0, "10.0.0.2"},  // the service knows which one it was
        {bagOf({{Param::Name, longest}}), 0, "10.0.0.4"},
        {bagOf({{Param::Name, "idle"}}), kvr::result::connectionNotFound, ""},
        {bagOf({{Param::Name, "nowhere"}}), kvr::result::profileNotFound, ""},
    };
    for (Bag bag; const auto& [given, result, server] : cases) {
        // A copy, because the cases are const and a command may write into its bag.
        bag = given;
        EXPECT_EQ(hub.SendCommand(Command::Disconnect, bag), result);
        const auto heard = service.heard();
        if (result != 0) {
            // A failure may come after the sessions were asked for, but no request to disconnect
            // may follow.
            EXPECT_TRUE(heard.empty() || heard.back().first == MessageType::Statistics);
            continue;
        }
        ASSERT_EQ(heard.back().first, MessageType::Disconnect);
        const std::string& request = heard.back().second;
        // The size does not depend on the texts. The server starts at byte 4 and the user at byte
        // 241, and each ends with a zero, where the comparisons stop.
        EXPECT_EQ(request.size(), 339);
        EXPECT_EQ(request.substr(4).c_str(), server);
        EXPECT_STREQ(request.c_str() + 241, "ivan");
    }
}

TEST_F(ConnectTest, LostPartsCostOneMessageOnly) {
    ServiceSocket service("/tmp/kvrtlscmdm.soc");
    std::vector<std::string> texts;
    std::promise<void> last;
    // Set before the hub starts to listen, since it is called on another thread. The promise makes
    // the finished list visible to this one.
    hub.notified = [&](const Message& message) {
        texts.emplace_back(message.text());
        if (texts.back() == "last") last.set_value();
    };
    hub.initCmdIface();
    FrontEnd second;  // does not take the first one's place
    second.initCmdIface();

    const UnixSocket sender("");
    const auto send = [&](const std::string& part) {
        Container data;
        data.Init(reinterpret_cast<const unsigned char*>(part.data()),
                  static_cast<unsigned int>(part.size()));
        sender.sendTo(data, "/tmp/kvrguicmdm.soc");
    };
    const auto header = [&](std::uint32_t length) {
        // Type and length, eight bytes, go out as a datagram of their own, and the text follows in
        // the next.
        return bytes(std::uint32_t(33)) + bytes(length);
    };
    // Three texts arrive, each right behind a header with its exact length. A new header replaces
    // one still waiting, as 3 does with 5. Texts without a header or of another length are
    // dropped. "too long" has eight bytes, as many as a header, so the "!" keeps it from passing
    // for one.
    for (const std::string& part :
         {header(5), /* lost */ header(3), "one"s, "without a header"s, header(0xffffffff),
          "too long"s + "!", header(70000), std::string(70000, 'x'), header(2),
          "too long for that"s, header(4), "last"s})
        send(part);
    // Without the signal the other thread might still be adding to texts, so the test stops here.
    ASSERT_EQ(last.get_future().wait_for(10s), std::future_status::ready);
    EXPECT_THAT(texts, ElementsAre("one", std::string(70000, 'x'), "last"));
}

}  // namespace
