// Connections: what the service is asked and told, whatever the user decides meanwhile.
#include "core/tests/hub.h"
#include "testbed/machine/office.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(HubTest, Proof) {
    testbed::Office office;
    office.storeProfiles("ivan");
    FrontEnd hub;
    hub.initCmdIface();
    Bag connect = bagOf(std::pair(int(Param::Name), "Password")), state, none;
    EXPECT_EQ(hub.SendCommand(Command::Connect, connect), 0);
    EXPECT_EQ(hub.SendCommand(Command::Statistics, state), 0);
    ASSERT_EQ(state.sessions.size(), 1);
    EXPECT_STREQ(state.sessions.front().profile, "Password");
    EXPECT_EQ(hub.SendCommand(Command::Disconnect, connect), 0);
    connect.setParam(Param::Password, "wrong");
    EXPECT_EQ(hub.SendCommand(Command::Connect, connect), -1154);
}

}  // namespace
