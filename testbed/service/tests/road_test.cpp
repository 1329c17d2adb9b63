// The main road, from the command that a click sends to the ping that comes back.
#include "core/tests/hub.h"
#include "testbed/machine/office.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

TEST_F(HubTest, LeadsToTheOfficeAndBack) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    FrontEnd front;  // whose user answers no question
    front.initCmdIface();
    const auto connections = [&] {
        Bag bag;
        EXPECT_EQ(front.SendCommand(Command::Statistics, bag), 0);
        return bag.sessions;
    };
    for (const char* profile : testbed::Office::profiles) {
        SCOPED_TRACE(profile);
        Bag connect = bagOf({{Param::Name, profile}}), none;
        EXPECT_EQ(front.SendCommand(Command::Connect, connect), 0);
        const auto made = connections();
        ASSERT_THAT(made, SizeIs(1));
        EXPECT_EQ(made.front().status, SessionStatus::Connected);
        EXPECT_STREQ(made.front().profile, profile);
        const std::string ping = std::string("ping -c 1 ") + testbed::Office::address;
        EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));

        EXPECT_EQ(front.SendCommand(Command::Disconnect, none), 0);
        EXPECT_THAT(connections(), IsEmpty());
        connect.setParam(Param::Password, "wrong");
        const bool isOfKey = profile != testbed::Office::profiles[0];
        EXPECT_EQ(front.SendCommand(Command::Connect, connect), isOfKey ? -1086 : -1154);
    }
}

}  // namespace
