// The main road, from the command that a click sends to the ping that comes back.
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "testbed/machine/office.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

const std::string ping = std::string("ping -c 1 ") + testbed::Office::address;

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
        EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));

        EXPECT_EQ(front.SendCommand(Command::Disconnect, none), 0);
        EXPECT_THAT(connections(), IsEmpty());
        connect.setParam(Param::Password, "wrong");
        const bool isOfKey = profile != testbed::Office::profiles[0];
        EXPECT_EQ(front.SendCommand(Command::Connect, connect),
                  isOfKey ? kvr::result::wrongKeyPassword : kvr::result::authenticationFailed);
    }
}

TEST_F(HubTest, ImportedProfilesLeadThereToo) {
    const testbed::Office office;
    const std::string files = importFiles();
    for (const std::string user : {"root", "ivan"})
        for (const std::string file : {"v4.profile", "v4.json", "v3.profile"}) {
            SCOPED_TRACE(user + " " + file);
            testbed::run("rm -r /etc/kvr/cert/ca/*");  // the profile brings the authorities
            std::optional<AsUser> asUser;
            if (user == "ivan") asUser.emplace();
            FrontEnd front(user);
            front.initCmdIface();
            front.entropy = std::string(40, 'e');
            front.storeAnswers = true;
            front.answer = [](const std::string& question) {
                return question.starts_with("new password") ? "New1!" : "key";
            };
            front.complete = [](Bag& bag, unsigned int) {
                bag.setParam(Param::KeyStorageType, KeyStorage::FS);
                return 0;
            };
            const auto run = [&](int command, Bag bag) { return front.SendCommand(command, bag); };
            EXPECT_EQ(run(Command::ImportProfile, bagOf({{Param::ProfileFile, files + "/" + file},
                                                         {Param::FilePassword, "profile"},
                                                         {Param::Name, file}})),
                      0);
            EXPECT_EQ(run(Command::ModifyConnection,
                          bagOf({{Param::Profile, file},
                                 {Param::Name, file == "v3.profile" ? "gateway.test" : "Main"},
                                 {Param::Server, "127.0.0.1"}},
                                {{Param::TcpPort, office.port()}})),
                      0);
            EXPECT_EQ(run(Command::Connect, bagOf({{Param::Name, file}})), 0);
            asUser.reset();
            EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));
            if (user == "ivan") asUser.emplace();
            EXPECT_EQ(run(Command::Disconnect, {}), 0);
        }
}

}  // namespace
