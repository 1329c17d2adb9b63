// The main road, from the command that a click sends to the ping that comes back.
#include <gmock/gmock.h>

#include "core/hub/hui.h"
#include "testbed/machine/machine.h"
#include "testbed/machine/office.h"

namespace {

using testing::HasSubstr;
using testing::SizeIs;
using namespace UserInterface;

/// A front end whose user answers no question.
class Front : public HUI {
public:
    Front() { initCmdIface(); }
    ~Front() override { closeCmdIface(); }

    int run(int command, ParameterBag bag) { return SendCommand(command, bag); }
    std::list<session_state> connections() {
        ParameterBag bag;
        EXPECT_EQ(SendCommand(Command::Statistics, bag), 0);
        return bag.sessions;
    }

private:
    static constexpr int refused = -3000;

    void CallbackNotify(Message& message) override {
        switch (message.type()) {
            case MessageType::Finish:
            case MessageType::Session:
                return remember(message);
            case MessageType::AskServerCert:
                return DenySrv();
            case MessageType::WrongKeyPassword:
                return correctPasswdOnRequest(message, PasswordType::Key);
            case MessageType::WrongUserPassword:
                return correctPasswdOnRequest(message, PasswordType::User);
        }
    }
    int fillImportedProfileParams(ParameterBag&, unsigned int) override { return refused; }
    int getRootCertForLogin(ParameterBag&) override { return refused; }
    int askPin(std::string&, bool&, const std::string&) override { return refused; }
    int askPassword(std::string&, const std::string&, bool, bool, unsigned int) override {
        return refused;
    }
    int askKeyPassword(std::string&, bool&, const std::string&, bool, bool, unsigned int,
                       bool) override {
        return refused;
    }
    int askUserPassword(std::string&, bool&, const std::string&, bool, bool,
                        unsigned int) override {
        return refused;
    }
    int askYesNo(const std::string&, bool) override { return refused; }
    void displayMessage(const std::string&, int) override {}
    int generateEntropy(std::string&, int) override { return refused; }
    bool isIButtonReady() override { return false; }
    void blockingConnect() override {}
};

TEST(Road, LeadsToTheOfficeAndBack) {
    try {
        testbed::enterOwnMachine();
    } catch (const std::exception& error) {
        GTEST_SKIP() << error.what();
    }
    const testbed::Office office;
    office.storeProfiles("root");
    Front front;
    for (const char* profile : testbed::Office::profiles) {
        SCOPED_TRACE(profile);
        HUI::ParameterBag connect;
        connect.setParam(Param::Name, profile);
        EXPECT_EQ(front.run(Command::Connect, connect), 0);
        const auto connections = front.connections();
        ASSERT_THAT(connections, SizeIs(1));
        EXPECT_EQ(connections.front().status, SessionStatus::Connected);
        EXPECT_STREQ(connections.front().profile, profile);
        const std::string ping = std::string("ping -c 1 ") + testbed::Office::address;
        EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));

        EXPECT_EQ(front.run(Command::Disconnect, {}), 0);
        EXPECT_THAT(front.connections(), SizeIs(0));
        connect.setParam(Param::Password, "wrong");
        const bool isOfKey = profile != testbed::Office::profiles[0];
        EXPECT_EQ(front.run(Command::Connect, connect), isOfKey ? -1086 : -1154);
    }
}

}  // namespace
