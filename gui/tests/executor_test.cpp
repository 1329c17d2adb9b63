// The front end between a service that does what the test says and screens that answer at once.
#include "gui/app/executor.h"

#include <gmock/gmock.h>

#include <QVariant>
#include <atomic>
#include <chrono>
#include <cstring>
#include <fstream>

#include "common/keyfile.h"
#include "core/messages/codes.h"
#include "gui/app/qmlexecutor.h"
#include "gui/shared/texts.h"
#include "gui/tests/client.h"
#include "testbed/keys/profiles.h"

namespace {

using namespace std::chrono_literals;
using service::Tell;

class ExecutorTest : public ClientTest {
protected:
    void start() override {
        executor_ = Executor::instance();
        tls_.emplace("/tmp/kvrguicmdm.soc", 0);
    }
    void TearDown() override { Executor::deleteInstance(); }

    /// A request about a password: attempts left and a profile.
    static std::string passwordRequest(std::uint32_t attempts, const std::string& profile) {
        return ServiceSocket::bytes(attempts) +
               ServiceSocket::bytes(static_cast<std::uint32_t>(profile.size())) + profile;
    }
    /// What the service has heard on a socket, but for the questions about its state.
    static std::vector<ServiceSocket::Heard> said(ServiceSocket& socket) {
        auto heard = socket.heard();
        std::erase_if(heard, [](const auto& m) { return m.first == MessageType::Statistics; });
        return heard;
    }
    /// Waits for a message of the type and answers its payload.
    std::string awaitSaid(ServiceSocket& socket, int type) {
        std::string payload;
        EXPECT_TRUE(await([&] {
            for (const auto& [heard, content] : said(socket)) {
                if (heard != type) continue;
                payload = content;
                return true;
            }
            return false;
        })) << type;
        return payload;
    }

    Executor* executor_ = nullptr;
    std::optional<service::Client> tls_;  // the service for TLS gateways, when it speaks first
    ServiceSocket tlsSocket_{"/tmp/kvrtlscmdm.soc", [](auto&, auto&) {}};
    ServiceSocket configuration_{"/tmp/kvrcfgs.soc"};
};

TEST_F(ExecutorTest, AnswersReturnToTheirAskers) {
    addProfile("office", "wrong");
    // The gateway refuses the password while a TLS gateway needs one of its own.
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        if (message.first != MessageType::Connect) return ServiceSocket::succeed(client, message);
        client.tell(Tell::UserPasswordQuestion, passwordRequest(2, "office"));
        tls_->tell(Tell(MessageType::AskTlsKeyPassword), "tls key");
    });
    int open = 0;
    const auto answer = [&](const QString& owner) {
        EXPECT_EQ(++open, 1) << "two questions at once";
        QTimer::singleShot(50, [&, owner] {
            --open;
            executor_->setStorePassword(true);
            executor_->setProfilePassword("for " + owner.toStdString());
        });
    };
    QObject::connect(executor_, &Executor::requireUserPassword,
                     [&](auto, auto, auto, const QString& login) { answer(login); });
    QObject::connect(executor_, &Executor::requireKeyPassword,
                     [&](auto, auto, auto, const QString& container) { answer(container); });
    QObject::connect(executor_, &Executor::showMessage, [&](const QString& text) {
        ADD_FAILURE() << "the question says it already: " << text.toStdString();
        executor_->resetWaitUserAction();
    });

    executor_->onApplicationInitialized();
    executor_->ExecuteConnect("office", {}, {}, false, false, -1);
    EXPECT_EQ(awaitSaid(service, MessageType::UserPassword), "for ivan@office\1");
    EXPECT_EQ(awaitSaid(tlsSocket_, MessageType::TlsKeyPassword),
              R"({"password":"for tls key","savePassword":true})");
}

TEST_F(ExecutorTest, AConnectionMayAskAndGetsWhatTheUserSays) {
    struct Case {
        int question;
        std::string payload;
        std::function<void()> answer;
        int reply;
        std::string replied;  // empty: a copy of the request
    };
    const std::string request = passwordRequest(2, "office");
    const auto accept = [&] {
        executor_->setConnectionAccepted(true);
        executor_->resetWaitUserAction();
    };
    const auto decline = [&] { executor_->resetWaitUserAction(); };
    const auto type = [&](const std::string& text) {
        return [&, text] { executor_->setProfilePassword(text); };
    };
    const auto refuse = [&] { executor_->rejectPassword(); };
    const Case cases[] = {
        {MessageType::AskServerCert, "Trust it?", accept, MessageType::ServerTrusted, ""},
        {MessageType::AskServerTrust, "Trust it?", decline, MessageType::ServerRejected, ""},
        {MessageType::AskNewKeyPassword, std::string("office\0", 7), decline,
         MessageType::KeyPasswordChangeDeclined, ""},
        // There is no key here whose password could be changed.
        {MessageType::AskNewKeyPassword, std::string("office\0", 7), accept,
         MessageType::KeyPasswordChangeDeclined, ""},
        {MessageType::WrongUserPassword, request, type("corrected"), MessageType::UserPassword,
         std::string("corrected\0", 10)},
        {MessageType::WrongUserPassword, request, refuse, MessageType::PasswordDeclined, ""},
        {MessageType::AskOneTimePassword, request, type("123456"), MessageType::OneTimePassword,
         std::string("123456\0", 7)},
        // The password that was corrected before must not go out in its place.
        {MessageType::AskOneTimePassword, request, refuse, MessageType::OneTimePassword,
         std::string(1, '\0')},
    };

    addProfile("office", "corrected");  // any other one would be forgotten on the way
    const Case* current = nullptr;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        if (message.first == MessageType::Connect)
            client.tell(Tell(current->question), current->payload);
        else
            ServiceSocket::succeed(client, message);
    });
    const auto answer = [&] { current->answer(); };
    QObject::connect(executor_, &Executor::changeConnectMessage, [&](auto, int kind) {
        if (kind == current->question) answer();
    });
    QObject::connect(executor_, &Executor::requireUserPassword, answer);
    QObject::connect(executor_, &Executor::requestOneTimePassword, answer);
    QObject::connect(executor_, &Executor::requireNewKeyPassword, type("new"));
    QObject::connect(executor_, &Executor::showMessage, [&] { executor_->resetWaitUserAction(); });
    executor_->onApplicationInitialized();

    for (const Case& one : cases) {
        current = &one;
        executor_->ExecuteConnect("office", {}, {}, false, false, -1);
        const std::string replied = awaitSaid(service, one.reply);
        if (!one.replied.empty()) {
            EXPECT_EQ(replied, one.replied) << one.question;
        }
        ASSERT_TRUE(await([&] { return executor_->connectionState() == Enums::STATE_FREE; }));
    }
}

/// The service doesn't tell its state until it has the answer.
TEST_F(ExecutorTest, ATunnelThatNeedsAnAnswerIsLost) {
    addProfile("office", "secret");
    session_state session = {};
    session.status = SessionStatus::Connected;
    std::strcpy(session.user, "ivan");
    std::atomic<bool> isLost = false;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        const bool looks = message.first == MessageType::Statistics;
        if (looks && isLost)
            return client.tell(Tell::OneTimePasswordQuestion, passwordRequest(1, "office"));
        if (looks) client.tell(Tell::Session, ServiceSocket::bytes(session));
        ServiceSocket::succeed(client, message);
    });
    bool isAsked = false;
    QObject::connect(executor_, &Executor::requestOneTimePassword, [&] { isAsked = true; });
    executor_->onApplicationInitialized();
    executor_->ExecuteConnect("office", {}, {}, false, false, -1);
    EXPECT_TRUE(await([&] { return executor_->connectionState() == Enums::STATE_CONNECTED; }));
    isLost = true;
    EXPECT_TRUE(await([&] { return isAsked; }));
    EXPECT_EQ(executor_->connectionState(), Enums::STATE_RECONNECTING);
}

TEST_F(ExecutorTest, TheServiceForTlsGatewaysIsHeardAndAnswered) {
    std::vector<std::string> heard;
    const auto hear = [&](const std::string& name) {
        return [&heard, name](const auto&... values) {
            heard.push_back((name + ... + (" " + QVariant(values).toString().toStdString())));
        };
    };
    QObject::connect(executor_, &Executor::resourcesListReceived, hear("resources"));
    QObject::connect(executor_, &Executor::tlsServerInfoSaved, hear("saved"));
    QObject::connect(executor_, &Executor::failedToSaveTlsServerInfo, hear("not saved"));
    QObject::connect(executor_, &Executor::tlsServerDeleted, hear("deleted"));
    QObject::connect(executor_, &Executor::failedToDeleteTlsServer, hear("not deleted"));
    QObject::connect(executor_, &Executor::tlsResourcesConfigUpdated, hear("updated"));
    QObject::connect(executor_, &Executor::tlsResourcesImportStatus, hear("imported"));
    const struct {
        int type;
        std::string payload, expected;  // empty: nothing happens
    } notices[] = {
        {61, "[]", "resources []"},
        {62, R"({"serverId":7.0,"name":"srv","host":"10.0.0.1"})", "saved 7 srv 10.0.0.1"},
        {62, R"({"serverId":7,"name":"srv"})", ""},
        {62, "nonsense", ""},
        {64, "", "not saved"},
        {66, R"({"serverId":18446744073709551615})", "deleted 18446744073709551615"},
        {67, "", "not deleted"},
        {39, "3 srv", "updated"},
        {68, " 12x", "imported 12"},
        {68, "x", ""},
        {200, "unknown", ""},
    };
    std::vector<std::string> expected;
    for (const auto& notice : notices) {
        tls_->tell(Tell(notice.type), notice.payload);
        if (!notice.expected.empty()) expected.push_back(notice.expected);
    }
    EXPECT_TRUE(await([&] { return heard.size() >= expected.size(); }));
    EXPECT_EQ(heard, expected);

    // Questions
    QObject::connect(executor_, &Executor::requirePin, [&](const QString& storage) {
        storage == "token" ? executor_->setProfilePassword("1234") : executor_->rejectPassword();
    });
    QObject::connect(executor_, &Executor::requireKeyPassword,
                     [&] { executor_->rejectPassword(); });
    QObject::connect(executor_, &Executor::requireNewKeyPassword,
                     [&] { executor_->rejectPassword(); });
    QObject::connect(executor_, &Executor::askYesNoShow, [&](const QString& question) {
        executor_->setYesNoDlgResult(question == "Trust it?" ? "yes" : "Yes");
    });
    const struct {
        int question;
        std::string payload;
        int reply;
        std::string replied;
    } questions[] = {
        {MessageType::AskTlsStoragePin, "token", MessageType::TlsStoragePin, "1234"},
        {MessageType::AskTlsStoragePin, "lost", MessageType::TlsStoragePin, ""},
        {MessageType::AskTlsKeyPassword, "key", MessageType::TlsKeyPassword,
         R"({"password":"","savePassword":true})"},
        {MessageType::AskTlsServerCert, "Trust it?", MessageType::TlsServerCertAnswer, "1"},
        {MessageType::AskTlsServerCert, "Really?", MessageType::TlsServerCertAnswer, "0"},
        {MessageType::AskUserName, "", MessageType::UserName, "ivan"},
        // Nobody closes the message about it. The service must not wait for that.
        {MessageType::AskNewTlsKeyPassword,
         R"({"keyPath":"","keyName":"key","keyIndex":0,"storageType":4,"keyPassword":"old"})",
         MessageType::NewTlsKeyPassword, R"({"keyPassword":"","savePawssword":"\u0000"})"},
    };
    for (const auto& one : questions) {
        tls_->tell(Tell(one.question), one.payload);
        EXPECT_EQ(awaitSaid(tlsSocket_, one.reply), one.replied) << one.question;
    }
}

TEST_F(ExecutorTest, AnImportIsGivenWhatItLacks) {
    constexpr unsigned int storage = 1 << 24, name = 1 << 12;
    HUI& hub = *executor_;
    int storageType = kvr::result::terminatedByUser, names = 0;
    QObject::connect(executor_, &Executor::requireKeyStorage,
                     [&] { executor_->setKeyStorageInfo("/media/stick", "1234", storageType); });
    QObject::connect(executor_, &Executor::requireStringValue,
                     [&](auto, auto, bool hidden, bool emptyForbidden, const QString& proposal) {
                         EXPECT_TRUE(!hidden && emptyForbidden);
                         // With blanks around it, it could look like another one.
                         executor_->setProfilePassword(
                             ++names == 1 ? " " : "new " + proposal.toStdString() + "\u00A0");
                     });
    QObject::connect(executor_, &Executor::requireRootCert, [&] { executor_->setRootCert(26); });

    Bag bag = bagOf({{Param::Name, "office"}, {Param::Name, "other"}});
    EXPECT_EQ(hub.fillImportedProfileParams(bag, 0), 0);
    EXPECT_EQ(hub.fillImportedProfileParams(bag, storage | name), kvr::result::terminatedByUser);
    EXPECT_EQ(names, 0) << "nothing more is asked after a refusal";
    storageType = 2;
    EXPECT_EQ(hub.fillImportedProfileParams(bag, storage | name), 0);
    EXPECT_EQ(hub.getRootCertForLogin(bag), 0);
    std::vector<std::string> given;
    for (const auto& [id, value] : bag.strings) given.push_back(std::to_string(id) + value);
    EXPECT_THAT(given, testing::ElementsAre("13/media/stick", "561234", "3new office", "61001a"));
    EXPECT_EQ(bag.getIntValue(Param::KeyStorageType), 2);
}

TEST_F(ExecutorTest, AProfileIsImportedEvenIfItsAuthoritiesCannotBeStored) {
    const auto type = [&](const std::string& text) {
        return [&, text] { executor_->setProfilePassword(text); };
    };
    QObject::connect(executor_, &Executor::requireStringValue, type("Office"));
    QObject::connect(executor_, &Executor::requireKeyPassword, type("key"));
    QObject::connect(executor_, &Executor::requireNewKeyPassword, type("New1!"));
    QObject::connect(executor_, &Executor::requireKeyStorage,
                     [&] { executor_->setKeyStorageInfo("", "", 2); });
    QObject::connect(executor_, &Executor::getEntropy,
                     [&] { executor_->setEntropyReady(QByteArray(40, 'e')); });
    QStringList shown;
    QObject::connect(executor_, &Executor::showMessage, [&](const QString& text) {
        shown.append(text);
        executor_->resetWaitUserAction();
    });
    int changes = 0;
    QObject::connect(executor_, &Executor::updateProfilesList, [&] { ++changes; });

    std::filesystem::remove_all("/etc/kvr/cert/ca");  // as before an administrator has made it
    EXPECT_EQ(executor_->importProfile(importFiles() + "/v4.json", 0), 0);
    std::filesystem::create_directory("/etc/kvr/cert/ca");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(shown.filter("Ask an administrator").size(), 1);
    profile("Office");
}

TEST_F(ExecutorTest, TheGatewayIsNotToldThePasswordOfAFile) {
    const std::string salt(kvr::keyfile::text("profile_salt", 23));
    const auto mac = kvr::keyfile::bytes<32>("profile_mac_key");
    const auto file = testbed::profileV4(
        {salt, mac}, "profile",
        R"({"version":4,"profiles":[{"login":"ivan","name":"Office","connections":[{"host":"a.b"}]}]})");
    std::ofstream("/tmp/login.ts4").write(reinterpret_cast<const char*>(file.data()), file.size());
    // The file's password, then the profile's name.
    const std::string answers[] = {"profile", "Office"};
    int questions = 0;
    QObject::connect(executor_, &Executor::requireStringValue,
                     [&] { executor_->setProfilePassword(answers[questions++]); });
    QObject::connect(executor_, &Executor::requireUserPassword,
                     [&] { executor_->setProfilePassword("secret"); });
    ServiceSocket service("/tmp/kvrcmdm.soc");

    executor_->onApplicationInitialized();
    EXPECT_GT(executor_->importProfile("/tmp/login.ts4", 0), 0);
    executor_->ExecuteTestConnect();
    EXPECT_THAT(awaitSaid(service, MessageType::Connect), testing::HasSubstr("secret"));
}

TEST_F(ExecutorTest, TheGuiThreadLivesWhileTheServiceIsSilent) {
    addProfile("office", "secret");
    ServiceSocket silent("/tmp/kvrcmdm.soc", [](auto&, auto&) {});
    ServiceSocket alsoSilent("/tmp/kvrcfgs.soc", [](auto&, auto&) {});
    executor_->onApplicationInitialized();
    executor_->ExecuteConnect("office", {}, {}, false, false, -1);

    using Clock = std::chrono::steady_clock;
    auto last = Clock::now();
    Clock::duration longest{};
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        const auto now = Clock::now();
        longest = std::max(longest, now - std::exchange(last, now));
    });
    timer.start(10);
    QTimer::singleShot(500, [&] { executor_->stop(); });
    Bag bag;
    EXPECT_LT(executor_->run(Command::SetProxy, bag), 0);
    EXPECT_LT(longest, 100ms);
}

TEST_F(ExecutorTest, NothingHoldsUpTheEnd) {
    addProfile("office");
    ServiceSocket service("/tmp/kvrcmdm.soc");
    int open = 0;
    for (const auto signal : {&Executor::requireUserPassword, &Executor::requireKeyPassword})
        QObject::connect(executor_, signal, [&] { ++open; });
    executor_->onApplicationInitialized();
    executor_->ExecuteConnect("office", {}, {}, false, false, -1);  // asks for the password
    tls_->tell(Tell(MessageType::AskTlsKeyPassword), "key");
    tls_->tell(Tell(MessageType::AskTlsServerCert), "Trust it?");
    ASSERT_TRUE(await([&] { return open == 1; }));

    executor_->questions().close();
    ASSERT_TRUE(await([&] { return executor_->connectionState() == Enums::STATE_FREE; }));
    executor_->ExecuteConnect("office", {}, {}, false, false, -1);  // the tray is still there
    EXPECT_EQ(executor_->connectionState(), Enums::STATE_FREE);

    const auto start = std::chrono::steady_clock::now();
    Executor::deleteInstance();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 500ms);
    CommandLock lock;
    EXPECT_TRUE(lock.tryAcquire()) << "other programs can go on";
}

TEST_F(ExecutorTest, AServiceThatReadsNothingHoldsUpNobody) {
    // The system keeps some datagrams for it; who sends more has to wait.
    UnixSocket tunnels("/tmp/kvrcmdm.soc"), gateways("/tmp/kvrtlscmdm.soc"), filler("");
    filler.setTimeout(1);
    for (Container data; data.Init(1), filler.sendTo(data, tunnels.path()) == 1;) {
    }
    executor_->onApplicationInitialized();  // asks for the state of the tunnels

    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 20; ++i) executor_->checkConfigUpdate();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 100ms) << "the window is frozen";
    Executor::deleteInstance();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s) << "the program does not end";
}

}  // namespace
