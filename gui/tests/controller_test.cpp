// What the screens see of the controller.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <QKeyEvent>
#include <QQuickWindow>
#include <chrono>
#include <fstream>

#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/models/cdpmodel.h"
#include "gui/tests/client.h"

namespace {

using namespace std::chrono_literals;
using service::Tell;
using testing::ElementsAre;

class ControllerTest : public ClientTest {
protected:
    void start() override {
        // It refers to its front end to the end of the process.
        controller_ = QmlExecutor::instance();
        if (!std::exchange(started_, true)) Executor::instance()->onApplicationInitialized();
    }
    void TearDown() override {
        if (controller_) controller_->disconnect();
    }

    static void makeDefault(const std::string& profile) {
        KvrParamsStruct params;
        params.defAccount = profile;
        store().SetParams(params);
    }
    /// Until the connection that it makes has come and gone.
    void follow(const std::function<void()>& connect) {
        bool over = false;
        const auto listener =
            QObject::connect(controller_, &QmlExecutor::connectStateChanged,
                             [&](int state) { over = state == Enums::STATE_FREE; });
        connect();
        EXPECT_TRUE(await([&] { return over; }));
        QObject::disconnect(listener);
    }

    static void settle() {
        await([end = std::chrono::steady_clock::now() + 300ms] {
            return std::chrono::steady_clock::now() > end;
        });
    }

    QmlExecutor* controller_ = nullptr;

private:
    static inline bool started_ = false;
};

TEST_F(ControllerTest, ConnectsWithWhatTheScreenOrTheStoreGives) {
    std::vector<std::string> requests;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        if (message.first == MessageType::Connect) requests.push_back(message.second);
        ServiceSocket::succeed(client, message);
    });
    // Behind the name and the profile: two lengths, the secrets, the address and what to store.
    const auto end = [](const std::string& secrets, std::int32_t address, bool password, bool pin) {
        return secrets + ServiceSocket::bytes(address) + char(password) + char(pin);
    };
    EXPECT_FALSE(controller_->connectWithDefaultProfile()) << "there is none";
    makeDefault("gone");
    EXPECT_FALSE(controller_->connectWithDefaultProfile());

    addProfile("office", "stored");
    makeDefault("office");
    follow([&] {
        EXPECT_TRUE(controller_->connectWithDefaultProfile(2));
        EXPECT_EQ(controller_->currentConnection(), "office");
    });
    EXPECT_THAT(requests.back(), testing::EndsWith(end("stored", 2, false, false)));

    controller_->setStorePassword(true);
    follow([&] { controller_->connectWithProfile("office", "typed", "1234"); });
    EXPECT_THAT(requests.back(), testing::EndsWith(end("typed1234", -1, true, false)));
    EXPECT_FALSE(controller_->storePassword()) << "the tick was for this connection";
    EXPECT_EQ(requests.size(), 2u);
}

TEST_F(ControllerTest, ConnectsByItselfUnlessTheUserHasDecided) {
    std::atomic<int> requests = 0;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        requests += message.first == MessageType::Connect;
        ServiceSocket::succeed(client, message);
    });
    addProfile("office", "stored");
    makeDefault("office");
    controller_->setAutoConnect(true);
    auto* const timer = controller_->findChild<QTimer*>();
    follow([&] { timer->start(10); });
    EXPECT_EQ(requests, 1);

    timer->start(10000);
    follow([&] { controller_->connectWithDefaultProfile(); });
    EXPECT_FALSE(timer->isActive()) << "a tunnel would come up that the user has just ended";
    controller_->setAutoConnect(false);
}

/// After holidays, the service may be slower than the user, and the revocation lists are old.
TEST_F(ControllerTest, ConnectsByItselfOnceEverythingIsThere) {
    addProfile("office", "stored");
    addProfile("home", "stored");
    makeDefault("office");
    controller_->setAutoConnect(true);
    auto* const timer = controller_->findChild<QTimer*>();
    follow([&] { timer->start(10); });

    std::atomic<int> requests = 0;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        const bool connects = message.first == MessageType::Connect;
        requests += connects;
        ServiceSocket::finish(client, connects ? kvr::result::crlOutdated : 0);
    });
    ServiceSocket configuration("/tmp/kvrcfgs.soc", [&](auto& client, const auto& message) {
        ServiceSocket::succeed(client, message);
        client.tell(Tell::CrlsUpdated);
    });
    EXPECT_TRUE(await([&] { return requests == 2; }));
    settle();
    EXPECT_EQ(requests, 2) << "the server has no new ones, either";
    const auto finishLoading = [] { emit Executor::instance()->crlLoadingComplete(); };
    follow(finishLoading);
    EXPECT_EQ(requests, 3) << "the first to come were not those that lacked";

    // Whoever has tried another profile meanwhile wants no default one.
    follow([&] { controller_->connectWithProfile("home"); });
    finishLoading();
    settle();
    EXPECT_EQ(requests, 4);
    controller_->setAutoConnect(false);
}

TEST_F(ControllerTest, ConnectsByItselfOnceThereIsANetwork) {
    addProfile("office", "stored");
    makeDefault("office");
    std::atomic<int> requests = 0;
    ServiceSocket service("/tmp/kvrcmdm.soc", [&](auto& client, const auto& message) {
        const bool connects = message.first == MessageType::Connect;
        requests += connects;
        ServiceSocket::finish(client, connects ? kvr::result::gatewayNotReached : 0);
    });
    controller_->setAutoConnect(true);
    auto* const timer = controller_->findChild<QTimer*>();
    follow([&] { timer->start(10); });
    settle();
    EXPECT_EQ(requests, 1) << "there is still none";
    follow([] { testbed::run("ip route add default dev lo"); });
    settle();
    EXPECT_EQ(requests, 2) << "it isn't the network";
    testbed::run("ip route delete default dev lo");
    controller_->setAutoConnect(false);
}

TEST_F(ControllerTest, ConnectsByItselfWhenTheServiceReturns) {
    addProfile("office", "stored");
    addProfile("home", "stored");
    makeDefault("office");
    auto* const timer = controller_->findChild<QTimer*>();
    Executor& executor = *Executor::instance();
    for (const QString profile : {"office", "home"}) {
        const bool isDefault = profile == "office";
        follow([&] { controller_->connectWithProfile(profile); });
        emit executor.serviceFound(true);
        EXPECT_EQ(timer->isActive(), isDefault) << "it came late";
        timer->stop();

        emit executor.changeConnectState(Enums::STATE_CONNECTED);
        emit executor.serviceFound(false);
        emit executor.changeConnectState(Enums::STATE_FREE);
        emit executor.serviceFound(true);
        EXPECT_EQ(timer->isActive(), isDefault) << "it went with the tunnel";
        controller_->disconnectLink();
        EXPECT_FALSE(timer->isActive()) << "the user had just ended that tunnel";
    }

    follow([&] { controller_->connectWithProfile("office"); });
    follow([&] {
        executor.ExecuteConnect("home", {}, {}, false, false, -1);
        emit executor.changeConnectState(Enums::STATE_CONNECTED);
    });
    emit executor.serviceFound(true);
    EXPECT_FALSE(timer->isActive()) << "another program has chosen that tunnel";
}

TEST_F(ControllerTest, TellsOfMessagesInParts) {
    std::vector<std::string> heard;
    QObject::connect(controller_, &QmlExecutor::connectMessageChanged,
                     [&](const QString& text, int type) {
                         heard.push_back(std::to_string(type) + text.toStdString());
                     });
    ServiceSocket service("/tmp/kvrcmdm.soc", [](auto& client, const auto& message) {
        if (message.first == MessageType::Connect)
            client.tell(Tell::Warning, std::string("first|||second\0|||third", 23));
        ServiceSocket::succeed(client, message);
    });
    addProfile("office", "stored");
    follow([&] { controller_->connectWithProfile("office"); });
    EXPECT_THAT(heard, ElementsAre("1first", "1second"));
}

TEST_F(ControllerTest, ATunnelThatEndsWithItsServiceIsNews) {
    std::vector<int> heard, failures;
    QObject::connect(controller_, &QmlExecutor::connectMessageChanged,
                     [&](const QString&, int type) { heard.push_back(type); });
    QObject::connect(controller_, &QmlExecutor::connectionFailed,
                     [&](const QString& reason) { failures.push_back(!reason.isEmpty()); });
    Executor& executor = *Executor::instance();
    for (const int state : {Enums::STATE_FREE, Enums::STATE_CONNECTED}) {
        emit executor.changeConnectState(state);
        emit executor.serviceFound(false);
    }
    emit executor.changeConnectState(Enums::STATE_FREE);
    emit executor.serviceFound(true);
    EXPECT_TRUE(await([&] { return failures.size() == 3; }));
    EXPECT_THAT(failures, ElementsAre(1, 1, 0));
    EXPECT_THAT(heard, ElementsAre(QmlExecutor::REPLY_ERROR_TYPE));
}

TEST_F(ControllerTest, NamesTheClockThatMayBeWrong) {
    std::vector<std::string> heard;
    QObject::connect(controller_, &QmlExecutor::connectionFailed,
                     [&](const QString&, const QString& explanation) {
                         heard.push_back(explanation.toStdString());
                     });
    for (const int result : {kvr::result::certificateExpired, kvr::result::authorityExpired,
                             kvr::result::gatewayCertificateExpired, kvr::result::crlNotYetValid,
                             kvr::result::crlOutdated})
        emit Executor::instance()->connectionFailed(result);
    EXPECT_TRUE(await([&] { return heard.size() == 5; }));
    EXPECT_THAT(heard, testing::Each(testing::StartsWith("This machine's clock shows ")));
}

TEST_F(ControllerTest, AClosedDialogCountsAsNo) {
    Executor* const executor = Executor::instance();
    int asked = 0;
    const auto close = [&] {
        ++asked;
        const int number = controller_->question();
        QTimer::singleShot(0, [=, this] {
            controller_->dismissQuestion(number);
            controller_->dismissQuestion(number);  // it may say so twice
        });
    };
    QObject::connect(controller_, &QmlExecutor::showYesNoDlg, close);
    QObject::connect(controller_, &QmlExecutor::getPin, [&](const QString&, bool wasWrong) {
        EXPECT_TRUE(wasWrong);
        close();
    });
    QObject::connect(controller_, &QmlExecutor::showMessage, close);
    EXPECT_EQ(executor->askYesNo("Sure?", false), 0);
    std::string pin = "4321";
    bool store;
    EXPECT_EQ(executor->askPinQml(pin, store, "token"), kvr::result::terminatedByUser);
    executor->displayMessage("Read this", 4);
    EXPECT_EQ(asked, 3);

    // Those that the service for TLS gateways asks have to reach it.
    ServiceSocket service("/tmp/kvrtlscmdm.soc", [](auto&, auto&) {});
    service::Client client("/tmp/kvrguicmdm.soc", 0);
    QObject::connect(controller_, &QmlExecutor::getTlsUserCertInfo, close);
    QObject::connect(controller_, &QmlExecutor::askUserToAcceptConfigUpdate, close);
    QObject::connect(controller_, &QmlExecutor::askProxyCredentials, close);
    for (const int type : {MessageType::AskTlsUserCert, MessageType::AskProxyCredentials,
                           MessageType::AskTlsConfigUpdate})
        client.tell(Tell(type));
    ASSERT_TRUE(await([&] { return asked == 6 && controller_->question() == 0; }));
    // A second click, after the question.
    controller_->tlsUserCertInfoReady(7);
    controller_->setProxyCredentialsData("", "ivan", "secret", false);
    controller_->acceptTLSServerConfigUpdate();
    std::vector<ServiceSocket::Heard> said;
    ASSERT_TRUE(await([&] {
        for (const auto& message : service.heard()) said.push_back(message);
        return said.size() >= 2;
    }));
    EXPECT_THAT(said, ElementsAre(std::pair(MessageType::TlsUserCert, ServiceSocket::bytes(-1)),
                                  std::pair(MessageType::TlsConfigUpdateAnswer, "0")));
}

TEST_F(ControllerTest, TlsGatewaysGetWhatTheUserChooses) {
    ServiceSocket service("/tmp/kvrtlscmdm.soc", [](auto&, auto&) {});
    service::Client client("/tmp/kvrguicmdm.soc", 0);
    const auto later = [](const std::function<void()>& answer) {
        return [answer] { QTimer::singleShot(0, answer); };
    };
    QObject::connect(controller_, &QmlExecutor::getTlsUserCertInfo,
                     later([&] { controller_->tlsUserCertInfoReady(7); }));
    QObject::connect(controller_, &QmlExecutor::askProxyCredentials, later([&] {
                         controller_->setProxyCredentialsData("office", "ivan", "secret", true);
                     }));
    QObject::connect(controller_, &QmlExecutor::askUserToAcceptConfigUpdate,
                     later([&] { controller_->acceptTLSServerConfigUpdate(); }));
    for (const int type : {MessageType::AskTlsUserCert, MessageType::AskProxyCredentials,
                           MessageType::AskTlsConfigUpdate})
        client.tell(Tell(type));
    std::vector<ServiceSocket::Heard> said;
    ASSERT_TRUE(await([&] {
        for (const auto& message : service.heard()) said.push_back(message);
        return said.size() == 3;
    }));
    const std::string credentials =
        R"({"auth_domain":"office","auth_login":"ivan","auth_password":"E]\u0007FVC"})"
        "\1";
    EXPECT_THAT(said, ElementsAre(std::pair(MessageType::TlsUserCert, ServiceSocket::bytes(7)),
                                  std::pair(MessageType::ProxyCredentials, credentials),
                                  std::pair(MessageType::TlsConfigUpdateAnswer, "1")));
}

TEST_F(ControllerTest, CommandsHearWhatTheUserGivesOrThatNothingCame) {
    Executor* const executor = Executor::instance();
    std::function<void()> answer;
    const auto later = [&] { QTimer::singleShot(0, answer); };
    QObject::connect(controller_, &QmlExecutor::getEntropy, later);
    QObject::connect(controller_, &QmlExecutor::getAdminCreds, later);

    std::string seed;
    answer = [&] { controller_->entropyCanceled(); };
    EXPECT_EQ(executor->generateEntropy(seed, 4), kvr::result::terminatedByUser);
    answer = [&] { controller_->entropyFailed(); };
    EXPECT_EQ(executor->generateEntropy(seed, 4), kvr::result::poorEntropy);
    answer = [&] { controller_->entropyReady(QByteArray("\0seed", 5)); };
    EXPECT_EQ(executor->generateEntropy(seed, 4), 0);
    EXPECT_EQ(seed, std::string("\0seed", 5));

    std::string user, password;
    answer = [&] { controller_->rejectAdminCreds(); };
    EXPECT_EQ(executor->askAdministratorPassword(user, password, 0), kvr::result::terminatedByUser);
    answer = [&] { controller_->setAdminCreds("root", "secret"); };
    EXPECT_EQ(executor->askAdministratorPassword(user, password, 0), 0);
    EXPECT_EQ(user + " " + password, "root secret");
}

TEST_F(ControllerTest, NobodyStopsTypingForWhatIsDoneByTheWay) {
    struct Window : QQuickWindow {
        int heard = 0;
        void keyPressEvent(QKeyEvent*) override { ++heard; }
    } window;
    const auto typeDuring = [&](const std::function<void()>& command) {
        const auto type = [&] {
            QKeyEvent press(QEvent::KeyPress, Qt::Key_A, {});
            QCoreApplication::sendEvent(&window, &press);
        };
        QMetaObject::invokeMethod(&window, type, Qt::QueuedConnection);
        command();
        return std::exchange(window.heard, 0);
    };
    EXPECT_EQ(typeDuring([&] { controller_->setColorTheme(QmlExecutor::DarkColorTheme); }), 1);
    EXPECT_EQ(typeDuring([] { CdpModel().updateCrls(); }), 1);
    EXPECT_EQ(typeDuring([&] { controller_->setMinimizeOnStart(true); }), 0) << "saves a panel";
}

TEST_F(ControllerTest, FilesAreFoundByPathAndByAddress) {
    std::vector<int> results;
    QObject::connect(controller_, &QmlExecutor::profileImportStatus,
                     [&](int status) { results.push_back(status); });
    std::ofstream("/tmp/a#1 %20.apcfg") << "no profile";
    mkfifo("/tmp/pipe", 0666);
    for (const char* file :
         {"/tmp/a#1 %20.apcfg", "file:///tmp/a%231%20%2520.apcfg", "/tmp/a", "/tmp/pipe"})
        controller_->importProfile(file);
    using testing::Ne;
    EXPECT_THAT(results, ElementsAre(Ne(-1), Ne(-1), -1, -1)) << "-1: there is no such file";
}

}  // namespace
