// The client's authentication against a gateway that shares no code with it.
#include "k3proto/ppp/eap.h"

#include <functional>

#include "k3crypto/tests/user.h"
#include "k3proto/ppp/outbox.h"
#include "k3proto/tests/clock.h"
#include "k3proto/tests/started.h"
#include "testbed/k3gateway/eap.h"
#include "testbed/k3gateway/ppp.h"

using namespace std::string_literals;
using k3gateway::Stage;
using K3Proto::Error;
using PPP::EapNode;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

/// What the gateway's packets become on their way. They count from 1.
using Wire = std::function<std::string(int, const std::string&)>;

std::string honest(int, const std::string& packet) {
    return packet;
}

// The fixture is the node's observer as well: what the node sends, reports or makes while it
// receives a packet lands in the fields below, where the tests and the gateway pick it up.
class EapTest : public EngineStarted, public PPP::EapObserver {
protected:
    // Both sides read the same mix key and the gateway shows a 2001 certificate, so with no
    // further settings an attempt succeeds.
    EapTest() {
        const auto mixKey = K3Proto::readSharedKeys().mix_key;
        gateway.mixKey = {mixKey.begin(), mixKey.end()};
        gateway.certificates = certificateFile("server.p7b");
        gateway.key = testbed::certificates("2001") / "server.key";
    }

    // Begins a new attempt and drops what the last one reported. It leaves sent, repeated and the
    // user's fields alone, so a test that counts those resets them itself.
    void start() {
        errors.clear();
        notices.clear();
        session.reset();
        // The node asks for the time through the lambda, so a test can move clock.now in the
        // middle of an attempt.
        node.emplace(*this, "client", user, user.cert, authorities, "",
                     K3Proto::ProtoVersion::Gost2001, [this] { return clock.now; });
        ASSERT_EQ(node->init(), 1);
    }

    /// Until the gateway has nothing more to say.
    void authenticate(const Wire& wire = honest) {
        start();
        peer.emplace(gateway);
        try {
            int number = 0;
            for (bool answered = true; answered && peer->stage() != Stage::ipcp;) {
                // Only the answers to this round's packets may reach the gateway, not those of the
                // round before.
                sent.clear();
                // The number grows over the whole attempt and not per round, so a wire can pick
                // out one packet by it.
                for (const auto& packet : peer->next()) node->receive(wire(++number, packet));
                answered = false;
                // With |= every answer is taken, even after one has already counted as progress. A
                // round in which none counts ends the loop.
                for (const auto& packet : sent) answered |= peer->take(packet);
            }
        } catch (const std::runtime_error&) {
            // A refusal goes to the node directly, past the wire, and so has no number.
            node->receive(peer->refusal());
        }
    }

    void sendEap(std::string_view packet) override { sent.emplace_back(packet); }
    // A repeated answer must still get to the gateway, so it joins sent like any other; the
    // counter tells tests that it was a repeat.
    void repeatEap(std::string_view packet) override {
        sendEap(packet);
        ++repeated;
    }
    void onAuthSuccess(std::shared_ptr<K3Proto::Session> made) override { session = made; }
    void onAuthFailed(Error error) override { errors.push_back(error); }
    void onNotify(Error notice) override { notices.push_back(notice); }
    bool givenUp() const override { return gaveUp; }

    // Notes what it was asked and whether the chain was verified, then gives the answer the test
    // has set. The two are independent: a user may accept a chain that failed.
    struct : User {
        bool acceptServerCert(const std::string& cert, const std::string& digest,
                              const std::vector<std::string>& others, bool verified) override {
            asked = {cert, digest, others};
            trusted = verified;
            return accepts;
        }
        bool accepts = true, trusted = false;
        std::tuple<std::string, std::string, std::vector<std::string>> asked;
    } user;
    // Read at each start, so a change takes effect with the next attempt.
    std::string authorities = certificateFile("root.p7b");
    bool gaveUp = false;
    k3gateway::Options gateway;
    std::optional<k3gateway::Eap> peer;

    TestClock clock;
    // Optional, so that each attempt gets a new node and a test can destroy one early.
    std::optional<EapNode> node;
    std::vector<std::string> sent;
    int repeated = 0;
    std::vector<Error> errors, notices;
    std::shared_ptr<K3Proto::Session> session;
};

TEST_F(EapTest, BothSidesAcceptEachOther) {
    gateway.protectedNetworks = "\x0a\x08\0\0\xff\xff\0\0\xc0\xa8\x01\x80\xff\xff\xff\x80"s;
    gateway.filterNetworks = "\0\0\0\0\0\0\0\0"s;
    // The largest size leaves messages whole, the small ones make both sides join pieces.
    for (const std::size_t fragment : {65'000, 100, 12}) {
        gateway.fragment = fragment;
        // Datagrams may come twice.
        authenticate([&](int, const std::string& packet) {
            // The node gets the packet here and once more when authenticate passes on what the
            // wire returns.
            node->receive(packet);
            return packet;
        });
        ASSERT_TRUE(session) << fragment;
        EXPECT_THAT(errors, IsEmpty());
        EXPECT_TRUE(user.trusted);
        EXPECT_THAT(node->protectedNetworks(),
                    ElementsAre(FieldsAre("10.8.0.0", 16), FieldsAre("192.168.1.128", 25)));
        EXPECT_THAT(node->filterNetworks(), ElementsAre(FieldsAre("0.0.0.0", 0)));

        // The fixture's shared pointer keeps the session, which must work without the node that
        // made it.
        node.reset();  // the session lives on
        // What one side sends the other must receive: the gateway's sending cipher is paired with
        // decryptFrame, its receiving cipher with encryptFrame. The session changes the frame in
        // place.
        std::string frame = peer->handshake().sending().encrypt("a frame");
        EXPECT_TRUE(session->decryptFrame(frame));
        EXPECT_EQ(frame, "a frame");
        session->encryptFrame(frame);
        EXPECT_EQ(peer->handshake().receiving().decrypt(frame), "a frame");
    }
}

TEST_F(EapTest, AnswersThatGetLostComeAgain) {
    // With whole messages each question has exactly one answer, which the checks below count on.
    gateway.fragment = 65'000;
    authenticate([&](int number, const std::string& question) {
        node->receive(question);
        // Takes the answer away before the gateway can see it.
        const auto lost = std::exchange(sent, {});
        EXPECT_EQ(lost.size(), 1u);
        node->receive(question);
        // The first question is left out because the node answers a repeated identity request at
        // once.
        if (number > 1) {
            EXPECT_THAT(sent, IsEmpty()) << "so early it is a copy";
        }
        // Long enough for the same question to count as asked again. The node must then send the
        // very same bytes, through repeatEap.
        clock.now += 600ms;
        sent.clear();
        repeated = 0;
        node->receive(question);
        EXPECT_EQ(sent, lost);
        EXPECT_EQ(repeated, 1);
        // The node ignores an empty packet, so sent still holds the repeated answer, and that is
        // the one the gateway takes.
        return "";
    });
    EXPECT_TRUE(session);
    EXPECT_THAT(errors, IsEmpty());
}

TEST_F(EapTest, WhatWaitsIsEncryptedInItsOrderAndForItsOwnSession) {
    K3Proto::Wakeup wakeup;
    PPP::Outbox outbox(wakeup);
    // Without an open network sendPacket refuses packets.
    outbox.openNetwork({});
    std::vector<k3gateway::FrameCipher> receiving;
    // Numbers the packets across both sessions and hides the fixture's sent, which authenticate
    // goes on using.
    int sent = 0;
    // The first round has no session yet and leaves only a plain frame. Nothing is taken until all
    // rounds are over, so frames of both sessions wait together.
    for (const int count : {0, 20, 3}) {  // packets in each session
        if (count) {
            authenticate();
            ASSERT_TRUE(session);
            outbox.encrypt(session);
            // Kept here because the next authenticate replaces the peer.
            receiving.push_back(peer->handshake().receiving());
        }
        outbox.send(PPP::Proto::eap, "in the clear");
        for (int i = 0; i < count; ++i) outbox.sendPacket("packet " + std::to_string(++sent));
    }

    int received = 0;
    const auto frames = outbox.take();
    // Three plain frames, one for each round, and 20 + 3 encrypted ones.
    EXPECT_EQ(frames.size(), 26u);
    for (const std::string& frame : frames) {
        // The first byte says whether the frame is plain; the rest is the frame itself.
        const std::string_view bytes = std::string_view(frame).substr(1);
        if (frame[0] == PPP::plainFrame) {
            EXPECT_EQ(PPP::unpackFrame(bytes).value().payload, "in the clear");
            continue;
        }
        // Packets 1 to 20 belong to the first session. At the 21st, received is 20 and the second
        // cipher takes over.
        const auto packet = receiving[received < 20 ? 0 : 1].decrypt(bytes);
        ASSERT_TRUE(packet) << received;
        EXPECT_EQ(PPP::unpackFrame(*packet).value().payload,
                  "packet " + std::to_string(++received));
    }
    EXPECT_EQ(received, 23);
    EXPECT_THAT(outbox.take(), IsEmpty());
}

TEST_F(EapTest, PacketsWithoutANetworkAreNewsOnce) {
    K3Proto::Wakeup wakeup;
    PPP::Outbox outbox(wakeup);
    // The count runs over all lines logged so far. Eleven refusals add one line, and reset doesn't
    // make it news again; opening and closing the network does, so the second round ends at two.
    for (const int told : {1, 2}) {
        for (int i = 0; i < 10; ++i) EXPECT_FALSE(outbox.sendPacket("a packet"));
        outbox.reset();  // for another attempt
        EXPECT_FALSE(outbox.sendPacket("a packet"));
        EXPECT_EQ(std::ranges::count_if(lines,
                                        [](const std::string& line) {
                                            return line.find("not yet opened") != line.npos;
                                        }),
                  told);
        outbox.openNetwork({});
        outbox.closeNetwork();
    }
}

TEST_F(EapTest, TheGatewayTellsWhatItWants) {
    // Filter modes the client doesn't know, here 3 and -1, fall back to forbidUnprotected.
    // Requirements give a notice only if the first byte is 1 and a second one follows. No case
    // stops the attempt.
    const struct {
        char sent;
        EapNode::FilterMode mode;
        std::string requirements;
        std::vector<Error> notices;
    } cases[] = {
        {0, EapNode::FilterMode::forbidUnprotected, "", {}},
        {1, EapNode::FilterMode::permitUnprotected, "\1\2", {Error{34}}},
        {2, EapNode::FilterMode::user, "\1\1", {Error{35}}},
        {3, EapNode::FilterMode::forbidUnprotected, "\0\1"s, {}},
        {'\xff', EapNode::FilterMode::forbidUnprotected, "\1", {}},
    };
    for (const auto& [sent, mode, requirements, expected] : cases) {
        gateway.filterMode = sent;
        gateway.requirements = requirements;
        authenticate();
        EXPECT_TRUE(session);
        EXPECT_EQ(node->filterMode(), mode) << int{sent};
        EXPECT_EQ(notices, expected) << int{sent};
    }
}

TEST_F(EapTest, RefusalsHaveReasons) {
    const std::string revoked =
        "\xD1\xE5\xF0\xF2\xE8\xF4\xE8\xEA\xE0\xF2 \xEE\xF2\xEE\xE7\xE2\xE0\xED";
    const std::string noTcp =
        "\xCA\xEB\xE8\xE5\xED\xF2 \xED\xE5 \xEC\xEE\xE6\xE5\xF2 "
        "\xEF\xEE\xE4\xEA\xEB\xFE\xF7\xE0\xF2\xFC\xF1\xFF \xEF\xEE TCP";
    // A text cut short, here to 12 of 18 bytes, or ended by a zero byte still finds its reason.
    // One with something added, or an empty one, is an unknown error.
    const std::tuple<Stage, std::string, Error> cases[] = {
        {Stage::auth1, revoked, Error::ClientCertRevoked},
        {Stage::auth2, noTcp, Error::TcpConnectionsNotAllowed},
        {Stage::auth3, revoked.substr(0, 12), Error::ClientCertRevoked},
        {Stage::auth3, revoked + '\0', Error::ClientCertRevoked},
        {Stage::auth3, revoked + "!", Error::UnknownError},
        {Stage::auth3, "", Error::UnknownError},
        {Stage::auth1, "\xE2\xF5\xEE\xE4 \xEF", Error::UserAccessDeniedByTime},
    };
    for (const auto& [stage, text, error] : cases) {
        // Replaces the whole set, so only this case's stage refuses.
        gateway.errors = {{stage, text}};
        authenticate();
        EXPECT_THAT(errors, ElementsAre(error)) << text;
    }
}

TEST_F(EapTest, TheGatewayHasToProveItself) {
    // The client has to compare the value itself and must not go by the success packet.
    gateway.wrongValue = true;  // it sends success all the same
    authenticate();
    EXPECT_FALSE(session);
    EXPECT_THAT(errors, ElementsAre(Error::CheckValidationValue));

    gateway.wrongValue = false;
    // The value is right again, but the start record isn't; the same error shows that the check
    // covers earlier records too.
    gateway.flipped = k3gateway::Record::start;
    authenticate();
    EXPECT_THAT(errors, ElementsAre(Error::CheckValidationValue));
}

TEST_F(EapTest, TheGatewayMustLeaveNothingOut) {
    using k3gateway::Record;
    gateway.fragment = 65'000;
    // The number of the packet that carries the record, and the record's type. The type must occur
    // in that packet, as the wire below changes what it finds without asking.
    const std::pair<int, Record::Type> cases[] = {
        {3, Record::start},       {3, Record::serverRandom}, {3, Record::serverCertificates},
        {4, Record::serverValue}, {4, Record::transitKey},   {4, Record::commonKey},
    };
    for (const auto& [changed, type] : cases)
        for (const bool empty : {false, true}) {
            authenticate([&](int number, const std::string& bytes) {
                if (number != changed) return bytes;
                auto packet = *k3gateway::unpackPacket(bytes);
                // Two bytes stand before the records in the packet's data. They are skipped here
                // and kept when the changed message is put back.
                auto message = k3gateway::unpack(packet.data.substr(2));
                const auto record = std::ranges::find(message, type, &Record::type);
                if (empty)
                    record->data.clear();
                else
                    message.erase(record);
                packet.data.replace(2, packet.data.npos, pack(message));
                return pack(packet);
            });
            EXPECT_THAT(errors, ElementsAre(Error::InternalFatalError)) << type << empty;
        }
}

TEST_F(EapTest, TheUserDecidesOnTheCertificate) {
    // The root is of another algorithm than the gateway's certificates, so the chain can't be
    // verified. The user is asked all the same, and a yes is enough for a session.
    authorities = certificateFile("root.p7b", "2012-256");
    authenticate();
    EXPECT_FALSE(user.trusted);
    EXPECT_TRUE(session);
    // The digest is over the server's certificate as the file has it; the others come without that
    // certificate and in no fixed order.
    EXPECT_THAT(user.asked,
                FieldsAre(certificateFile("server.cer"),
                          testbed::run("openssl dgst -binary -md_gost12_512 " +
                                       (testbed::certificates("2001") / "server.cer").string()),
                          UnorderedElementsAre(certificateFile("intermediate.cer"),
                                               certificateFile("root.cer"))));

    gaveUp = true;
    authenticate();
    EXPECT_THAT(errors, ElementsAre(Error::UserAccessDeniedByTime));
    // gaveUp is still set, so the user's no counts before it.
    user.accepts = false;
    authenticate();
    EXPECT_THAT(errors, ElementsAre(Error::VerifyServerCertChain));

    user.accepts = true;
    // Emptied to show below that certificates which can't be read fail without a question to the
    // user.
    user.asked = {};
    gateway.certificates = "none";
    authenticate();
    EXPECT_THAT(errors, ElementsAre(Error::VerifyServerCertChain));
    EXPECT_THAT(user.asked, FieldsAre("", "", IsEmpty()));
}

// Each packet has a code, an id, two bytes of length and, in requests, a type. The length covers
// the whole packet: greeting has 0x0a for its ten bytes.
TEST_F(EapTest, PacketsOutOfTurn) {
    const std::string identity = "\1\x05\0\5\1"s, greeting = "\1\x06\0\x0a\x97\1\0\0\0\0"s,
                      success = "\3\x07\0\4"s, failure = "\4\x07\0\4"s;
    // A request that comes again under its id is answered again, but a second identity under a new
    // id is an error. A failure counts as the gateway's refusal only after the greeting. The first
    // error ends the attempt: what follows adds neither errors nor answers.
    const struct {
        std::vector<std::string> packets;
        std::vector<Error> errors;
        std::size_t answers;
    } cases[] = {
        {{greeting}, {Error::InternalFatalError}, 0},
        {{success}, {Error::InternalFatalError}, 0},
        {{failure}, {Error::InternalFatalError}, 0},
        {{identity, identity}, {}, 2},
        {{identity, "\1\6\0\5\1"s}, {Error::InternalFatalError}, 1},
        {{identity, failure}, {Error::InternalFatalError}, 1},
        {{identity, greeting, failure}, {Error::UnknownError}, 2},
        {{identity, greeting, success}, {Error::InternalFatalError}, 2},
        {{identity, greeting, success, identity, failure}, {Error::InternalFatalError}, 2},
        // Old, and so of no effect.
        {{identity, "\4\5\0\4"s, "\3\4\0\4"s, greeting}, {}, 2},
        // Malformed, or nothing for clients.
        {{"", "\1", "\1\1\0\4"s, "\1\1\0\6\1"s, "\1\1\0\4\1"s, "\0\1\0\5\1"s, "\2\1\0\5\1"s,
          "\5\1\0\5\1"s, "\1\1\0\5\4"s, "\1\1\0\5\x97"s},
         {},
         0},
    };
    for (const auto& [packets, expected, answers] : cases) {
        start();
        // start leaves the answers of the case before.
        sent.clear();
        for (const auto& packet : packets) node->receive(packet);
        EXPECT_EQ(errors, expected) << testing::PrintToString(packets);
        EXPECT_EQ(sent.size(), answers) << testing::PrintToString(packets);
    }
}

TEST_F(EapTest, MessagesHaveALimit) {
    start();
    node->receive("\1\1\0\5\1"s);
    const std::string part = "\x97\2" + std::string(60'000, 'x');
    // Each part needs a new id, or it would pass for a copy. The bound of 255 ends the loop should
    // the limit never be met.
    unsigned char id = 1;
    while (errors.empty() && id < 255) node->receive(pack(k3gateway::Packet{1, ++id, part}));
    EXPECT_THAT(errors, ElementsAre(Error::InternalFatalError));
    // The limit is 2 MiB, or 2'097'152 bytes. 34 parts make 2'040'000 and still fit, the 35th goes
    // over; as ids start at 2 here, it has id 36.
    EXPECT_EQ(id, 1 + (2 << 20) / 60'000 + 1);
}

TEST_F(EapTest, NoDamagedMessageIsAccepted) {
    constexpr std::size_t start = 6;  // behind the headers of the packet
    gateway.fragment = 65'000;
    // The empty entry takes place 0, so that an index is the packet's number on the wire.
    std::vector<std::string> packets{""};
    authenticate([&](int, const std::string& packet) { return packets.emplace_back(packet); });
    ASSERT_TRUE(session);
    // Runs a whole new attempt in which one packet is changed. True if it ended without a session
    // and with exactly one error.
    const auto damage = [&](int damaged, const std::function<void(std::string&)>& change) {
        authenticate([&](int number, std::string packet) {
            if (number != damaged) return packet;
            change(packet);
            // The header has to match the new size, or the node would drop the packet as malformed
            // and never look at the message.
            packet[2] = static_cast<char>(packet.size() >> 8);
            packet[3] = static_cast<char>(packet.size());
            return packet;
        });
        return !session && errors.size() == 1;
    };
    for (const int number : {2, 3, 4}) {
        const std::size_t end = packets[number].size();
        // Certificates have tests of their own.
        const auto next = [&](std::size_t i) { return number == 3 && i > 100 ? i + 50 : i + 1; };
        for (std::size_t i = start; i < end; i = next(i)) {
            EXPECT_TRUE(damage(number, [i](auto& packet) { packet.resize(i); })) << i;
            // One flipped bit, then all eight.
            for (const int bits : {1, 0xff})
                EXPECT_TRUE(damage(number, [&](auto& packet) { packet[i] ^= bits; }))
                    << number << " " << i << " " << bits;
        }
    }
}

TEST(EapMessage, OnlyWholeMessagesUnpack) {
    // Four bytes give the length of what follows, here ten. Each record has a type and two bytes
    // of length that count its own three-byte header, so 5 means two bytes of data.
    const std::string good = "\0\0\0\x0a\2\0\5ab\3\0\5cd"s;
    const auto message = EAP::unpack(good);
    ASSERT_TRUE(message);
    EXPECT_THAT(*message, ElementsAre(FieldsAre(2, ElementsAre('a', 'b')),
                                      FieldsAre(3, ElementsAre('c', 'd'))));
    EXPECT_EQ(EAP::pack(*message), good);
    // With its header the record would have 65'536 bytes, one more than its length field can hold;
    // pack then returns nothing.
    EXPECT_EQ(EAP::pack({{5, std::vector<char>(65'533)}}), "");

    for (std::size_t length = 0; length < good.size(); ++length) {
        std::string cut = good.substr(0, length);
        EXPECT_FALSE(EAP::unpack(cut));
        // Nine bytes are the length and the first record, four are a message without records, and
        // fewer have no cut[3] to set.
        if (length < 5 || length == 9) continue;  // whole again once the length fits
        cut[3] = static_cast<char>(length - 4);
        EXPECT_FALSE(EAP::unpack(cut)) << length;
    }
    // In turn: a total one too long and one too short, a type that isn't known, a record shorter
    // than its own header, one that reaches into the next, and one that ends behind the message.
    for (const auto& [at, value] : {std::pair{3, 11}, {3, 9}, {4, 19}, {6, 2}, {6, 6}, {11, 6}}) {
        std::string changed = good;
        changed[at] = static_cast<char>(value);
        EXPECT_FALSE(EAP::unpack(changed)) << at << " " << value;
    }
}

}  // namespace
