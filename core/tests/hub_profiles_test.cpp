// Commands that change the user's own profiles and secrets.
#include <fstream>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/request/entropyseed.h"
#include "core/tests/hub.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

// The commands write to the files of the user "ivan", and the tests read these again through
// helpers such as profile() and parameters() to see what was really stored.
struct ProfilesTest : HubTest {
    FrontEnd hub;

    // The bag is taken by value: the command gets an object that it may change, and a test can
    // pass a temporary or use its own bag again.
    int run(int command, Bag bag) { return hub.SendCommand(command, bag); }
};

TEST_F(ProfilesTest, ParametersAreSetAnnouncedAndReset) {
    addProfile("office");
    addProfile("home");
    ServiceSocket service("/tmp/kvrcmdm.soc");
    hub.initCmdIface();
    // With both names given, Name decides here: "office" becomes the default and gets the password
    // and the PIN, not "home".
    EXPECT_EQ(run(Command::SetParameters, bagOf({{Param::Name, "office"},
                                                 {Param::Profile, "home"},
                                                 {Param::Password, "pw"},
                                                 {Param::Pin, "1234"}},
                                                {{Param::Mtu, 1400}, {Param::ServerPort, 70000}})),
              0);
    EXPECT_EQ(parameters().defAccount, "office");
    EXPECT_EQ(parameters().params.mtu, 1400);
    // A port ends at 65535, so 70000 is not taken over. The command still succeeds and applies the
    // rest of the bag.
    EXPECT_EQ(parameters().params.serverPort, 4464);
    EXPECT_EQ(password(profile("office").userConfig.password), "pw");
    EXPECT_EQ(password(profile("office").userConfig.pin), "1234");
    const auto heard = service.heard();
    ASSERT_EQ(heard.size(), 3);  // the parameters and both profiles
    for (const auto& [type, record] : heard) {
        EXPECT_EQ(type, 105);
        _session_params params;
        // The record is the bare bytes of the structure. The size has to match before the copy, or
        // memcpy would read past the end of a shorter record.
        ASSERT_EQ(record.size(), sizeof params);
        std::memcpy(&params, record.data(), sizeof params);
        // The records of the profiles carry the new MTU too, so a change of the general parameters
        // reaches them as well.
        EXPECT_EQ(params.mtu, 1400);
    }

    EXPECT_EQ(run(Command::SetParameters, bagOf({{Param::Name, "nowhere"}})),
              kvr::result::noSuchProfile);
    EXPECT_EQ(run(Command::SetParameters, bagOf({{Param::Password, std::string(66, 'x')}})),
              kvr::result::passwordTooLong);
    EXPECT_EQ(run(Command::ResetParameters, {}), 0);
    EXPECT_EQ(parameters().defAccount, "");
    EXPECT_EQ(parameters().params.mtu, 1450);
}

// A reset has the parameters and one profile to announce, which would make two messages. After the
// first one fails the second must not be tried, and the log is where the attempts can be counted.
TEST_F(ProfilesTest, SilentServiceIsAskedOnce) {
    addProfile("office");
    hub.initCmdIface();  // and nobody is there
    int tried = 0;
    struct Counter final : kvr::log::Target {
        int& count;
        // The target keeps a reference to the test's local counter, so it has to be dropped before
        // that variable goes out of scope.
        explicit Counter(int& count) : count(count) {}
        std::string id() const override { return "counter"; }
        void write(int, const std::string& text, const std::string&) override {
            count += text.find("messageType=105") != text.npos;
        }
    };
    kvr::log::options().threshold = 7;
    kvr::log::add_target(std::make_shared<Counter>(tried));
    EXPECT_EQ(run(Command::ResetParameters, {}), 0);
    // The list of targets outlives this test. Without this, later log lines would be counted into
    // a variable that is gone.
    kvr::log::drop_targets();
    EXPECT_EQ(tried, 1);
}

TEST_F(ProfilesTest, ConnectionsAreAddedChangedAndMoved) {
    addProfile("office", "secret");
    // Both helpers fill in the profile themselves, so even an empty bag passed to them reaches the
    // command with "office" in it.
    const auto add = [&](Bag bag) {
        bag.setParam(Param::Profile, "office");
        return run(Command::AddConnection, bag);
    };
    const auto modify = [&](Bag bag) {
        bag.setParam(Param::Profile, "office");
        return run(Command::ModifyConnection, bag);
    };
    // Without a name the connection is called after its server, and without ports it gets 443 and
    // 4433, as the list below shows.
    EXPECT_EQ(add(bagOf({{Param::Server, "a"}})), 0);
    EXPECT_EQ(add(bagOf({{Param::Server, "a"}})), kvr::result::alreadyExists);
    EXPECT_EQ(add(bagOf({{Param::Name, "b"}})), kvr::result::invalidParameters);
    // A TCP port given alone serves for UDP too, hence 8443 twice. Positions count from 1, so this
    // one goes in front: the list a becomes b, a.
    EXPECT_EQ(add(bagOf({{Param::Server, "b.test"}, {Param::Name, "b"}},
                        {{Param::TcpPort, 8443}, {Param::Position, 1}, {Param::Protocol, 2}})),
              0);
    // Position 2 puts this one between the others: b, a becomes b, c, a.
    EXPECT_EQ(add(bagOf({{Param::Server, "c"}},
                        {{Param::TcpPort, 1}, {Param::UdpPort, 2}, {Param::Position, 2}})),
              0);
    EXPECT_THAT(connections("office"),
                ElementsAre("b b.test 8443 8443 UDP", "c c 1 2 TCP", "a a 443 4433 TCP"));

    // A position past the end means the last place: b, c, a becomes c, a, b. Moving a to position
    // 1 then gives a, c, b.
    EXPECT_EQ(modify(bagOf({{Param::Name, "b"}}, {{Param::Position, 99}})), 0);
    EXPECT_EQ(
        modify(bagOf({{Param::Name, "a"}, {Param::Server, "a.test"}}, {{Param::Position, 1}})), 0);
    EXPECT_THAT(connections("office"),
                ElementsAre("a a.test 443 4433 TCP", "c c 1 2 TCP", "b b.test 8443 8443 UDP"));
    // An empty server leaves the old one in place, and b is last already, so nothing remains to be
    // done and the command says so.
    EXPECT_EQ(modify(bagOf({{Param::Name, "b"}, {Param::Server, ""}}, {{Param::Position, 99}})),
              kvr::result::nothingChanged);
    EXPECT_EQ(modify(bagOf({{Param::Name, "d"}})), kvr::result::connectionNotFound);
    EXPECT_EQ(modify({}), kvr::result::invalidParameters);

    for (const std::string name : {"a", "b", "c"})
        EXPECT_EQ(run(Command::DeleteConnection,
                      bagOf({{Param::Profile, "office"}, {Param::Name, name}})),
                  0);
    EXPECT_THAT(connections("office"), IsEmpty());
    // Each of these commands has written the profile anew, and the password must have come through
    // all of them, even with the last connection gone.
    EXPECT_EQ(password(profile("office").userConfig.password), "secret");
}

TEST_F(ProfilesTest, AddressesFollowTheirProfileToAnotherProxy) {
    const auto proxies = [] {
        std::vector<std::string> addresses;
        for (const auto& one : profile("office").connections)
            addresses.push_back(one.proxy.address + ":" + std::to_string(one.proxy.port));
        return addresses;
    };
    const auto modify = [&](const std::string& proxy, int port) {
        return run(Command::ModifyProfile,
                   bagOf({{Param::Name, "office"}, {Param::ProxyAddress, proxy}},
                         {{Param::ProxyPort, port}}));
    };
    // The server given with the profile makes its first connection, which takes over the profile's
    // proxy with address, port and login.
    EXPECT_EQ(run(Command::AddProfile, bagOf({{Param::Name, "office"},
                                              {Param::Server, "a"},
                                              {Param::ProxyAddress, "old"},
                                              {Param::ProxyLogin, "ann"}},
                                             {{Param::ProxyPort, 3128}})),
              0);
    for (const auto& [server, proxy] : {std::pair("b", "other"), {"c", ""}})
        EXPECT_EQ(run(Command::AddConnection, bagOf({{Param::Profile, "office"},
                                                     {Param::Server, server},
                                                     {Param::ProxyAddress, proxy}})),
                  0);
    // The connection made with the profile moves from old:3128 to new:8080. The one with a proxy
    // of its own and the one with none stay as they were.
    EXPECT_EQ(modify("new", 8080), 0);
    EXPECT_THAT(proxies(), ElementsAre("new:8080", "other:0", ":0"));
    // The bag named no login, so the one given with the profile has to survive the new address.
    EXPECT_EQ(profile("office").connections.front().proxy.login, "ann");
    EXPECT_EQ(modify("", 0), 0);
    EXPECT_THAT(proxies(), ElementsAre(":0", "other:0", ":0"));
}

TEST_F(ProfilesTest, WithoutTheKeyFileNoSecretIsLost) {
    // The file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    addProfile("office");
    const std::string path = Personals("ivan", "").CfgPath(), end = "</ACCOUNT>";
    std::string text = read(path);
    // The password is put in as text just before the closing tag, so the test needs no key to get
    // a stored secret into the profile.
    text.insert(text.find(end), "<USER_PASSWORD>AAAA</USER_PASSWORD>");
    std::ofstream(path) << text;
    const Bag address = bagOf({{Param::Profile, "office"}, {Param::Server, "a"}});
    // In the "threadsafe" style the child runs this test again from its start, so the lines above
    // happen there too. Adding a connection must be refused and leave the file untouched, since
    // writing it without the key would lose the password. Deleting passwords needs no decryption
    // and still works. Failed expectations in the child are unknown to the parent, so the exit
    // code carries them: 0 if there were none.
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/dev/null", 1);
            EXPECT_EQ(run(Command::AddConnection, address), kvr::result::notDecrypted);
            EXPECT_EQ(read(path), text);
            EXPECT_EQ(run(Command::DeletePasswords, address), 0);
            EXPECT_THAT(read(path), testing::Not(HasSubstr("AAAA")));
            std::exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST_F(ProfilesTest, ProfilesAndTheirSecretsAreDeleted) {
    addProfile("office", "secret");
    addProfile("home", "secret");
    addProfile("empty");
    EXPECT_EQ(run(Command::SetParameters, bagOf({{Param::Name, "office"}})), 0);

    EXPECT_EQ(run(Command::DeletePasswords, bagOf({{Param::Profile, "office"}})), 0);
    // The first call has removed everything, so the second reports that nothing was stored instead
    // of succeeding again.
    EXPECT_EQ(run(Command::DeletePasswords, bagOf({{Param::Profile, "office"}})),
              kvr::result::noStoredPasswords);
    EXPECT_EQ(run(Command::DeletePasswords, bagOf({{Param::Name, "nowhere"}})),
              kvr::result::profileNotFound);
    // An empty bag does not fall back on the default profile, although "office" is the default at
    // this point.
    EXPECT_EQ(run(Command::DeletePasswords, {}), kvr::result::profileNotFound);
    EXPECT_FALSE(profile("home").userConfig.password.isEmpty());
    // Passwords of key containers are kept apart from the profiles, and deleting all passwords has
    // to clear them as well.
    store().SaveKeyContainerPassword("key", KvrSecContainer("secret"));
    EXPECT_EQ(run(Command::DeleteAllPasswords, {}), 0);
    EXPECT_TRUE(profile("home").userConfig.password.isEmpty());
    EXPECT_TRUE(store().GetKeyContainerPassword("key").empty());

    // Here Profile outweighs Name, the reverse of what SetParameters does: "office" is deleted and
    // "home" stays. As "office" was the default, the default is cleared too.
    EXPECT_EQ(
        run(Command::DeleteProfile, bagOf({{Param::Name, "home"}, {Param::Profile, "office"}})), 0);
    EXPECT_EQ(parameters().defAccount, "");
    EXPECT_EQ(run(Command::DeleteProfile, bagOf({{Param::Name, "office"}})),
              kvr::result::noSuchProfile);
    EXPECT_EQ(run(Command::DeleteProfile, {}), kvr::result::invalidParameters);
    profile("home");

    std::filesystem::remove(Personals("ivan", "").CfgPath());
    std::filesystem::create_directory("/home/ivan/.kvr/cfg");  // nobody can read that
    EXPECT_EQ(run(Command::DeleteProfile, bagOf({{Param::Name, "home"}})), -4);
}

TEST_F(ProfilesTest, ImportedProfileBecomesTheDefaultIfTheUserWants) {
    addProfile("office");
    addProfile("home");
    // The default is read again after each try, so the answer shows what was stored and not merely
    // what was announced.
    const auto choose = [&](const std::string& name) {
        Bag bag = bagOf({{Param::Name, name}});
        hub.trySetProfileAsDefault(bag, name);
        return parameters().defAccount;
    };
    EXPECT_EQ(choose("office"), "office");
    EXPECT_EQ(choose("home"), "office");
    hub.answer = [](const std::string&) { return "yes"; };
    EXPECT_EQ(choose("home"), "home");
    EXPECT_THAT(hub.shown, ElementsAre("6 Profile office has been set as default profile",
                                       "6 Profile home has been set as default profile"));
    // Three tries make two questions. With no default yet, "office" is taken without asking; later
    // "home" is offered twice and replaces it only after a "yes".
    EXPECT_EQ(hub.asked.size(), 2);
}

TEST_F(ProfilesTest, DefaultPasswordIsStoredForItsUserOnly) {
    KvrParamsStruct params;
    params.defAccount = "office";
    // 255 is the greatest length that fits one byte, and the stored form gives each text one byte
    // for its length. One character more is refused below.
    const std::string path = Personals("ivan", "").Dp64Path(), longest(255, 'x');
    EXPECT_THAT(hub.getDefaultPasswd("ivan"), Pair("", ""));
    // Each round overwrites the one before, and empty texts have to come back empty on the right
    // side of the pair. The last round leaves ("a", ""), on which a check below relies.
    for (const auto& [first, second] :
         {std::pair(longest, longest), {"", "7"}, {"", ""}, {"a", ""}}) {
        EXPECT_EQ(hub.setDefaultPasswd(first, second, params), 0);
        EXPECT_THAT(hub.getDefaultPasswd("ivan"), Pair(first, second));
    }
    struct stat file;
    ASSERT_EQ(stat(path.c_str(), &file), 0);
    // The file holds a password, so it must be closed to group and others.
    EXPECT_EQ(file.st_mode & 0777, 0600);
    EXPECT_EQ(file.st_uid, 1000);
    EXPECT_EQ(hub.setDefaultPasswd(longest + "x", "", params),
              kvr::result::defaultPasswordNotSaved);
    // A refused save leaves the earlier password as it was.
    EXPECT_THAT(hub.getDefaultPasswd("ivan"), Pair("a", ""));

    // Without a default profile there is nothing the password could belong to: the call removes
    // the file and still answers 0.
    params.defAccount.clear();
    EXPECT_EQ(hub.setDefaultPasswd("a", "", params), 0);
    EXPECT_FALSE(std::filesystem::exists(path));
    // The leading bytes are the lengths, 0 for the empty text and 3 for "abc". The size 5 is given
    // because the string begins with a zero byte.
    EXPECT_EQ(HUI::constructPassString("", "abc"), std::string("\0\3abc", 5));
    EXPECT_NE(HUI::constructPassStringMasked("", "abc"), HUI::constructPassString("", "abc"));
}

TEST_F(ProfilesTest, SeedIsRenewedOnceAYear) {
    constexpr std::int64_t day = 86400;
    EXPECT_EQ(hub.checkEntropySeedValidity(), -2);
    EXPECT_FALSE(hub.setSeedIntoConnectionRandom());
    // No entropy has been set on the front end yet, which counts as the user having ended the
    // collecting.
    EXPECT_EQ(hub.updateEntropySeed(), kvr::result::terminatedByUser);
    hub.entropy = std::string(40, 'e');
    EXPECT_EQ(hub.updateEntropySeed(), 0);
    EXPECT_TRUE(hub.setSeedIntoConnectionRandom());

    EntropySeedSettings stored("ivan");
    ASSERT_TRUE(stored.load());
    EXPECT_EQ(stored.seed, hub.entropy);
    // A seed lasts 365 days, and in the last 14 of them the result is the number of days left: 365
    // - 351 = 14 and 365 - 364 = 1. At 350 days 15 are left, which is still 0, no warning. From
    // 365 days on, or with a time in the future, the result is -1.
    const std::pair<int, int> ages[] = {{350, 0}, {351, 14}, {364, 1}, {365, -1}, {-1, -1}, {0, 0}};
    for (const auto& [age, result] : ages) {
        // For the age -1 the time lies a day ahead. The extra minute keeps it more than a full day
        // ahead even if some seconds pass before the check.
        stored.timestamp = Time() - age * day + (age < 0 ? 60 : 0);
        ASSERT_TRUE(stored.save());
        EXPECT_EQ(hub.checkEntropySeedValidity(), result) << age;
    }

    // Bad entropy again and again switches collecting off, for the service to remember.
    ServiceSocket service("/tmp/kvrcfgs.soc");
    hub.initCmdIface();
    hub.entropyResult = kvr::result::poorEntropy;
    EXPECT_EQ(hub.updateEntropySeed(), kvr::result::poorEntropy);
    EXPECT_THAT(service.heard(),
                ElementsAre(Pair(213, R"({"data":null,"type":213,"user":"ivan"})")));
    // The socket here only records the message, so the test itself creates the file whose presence
    // switches collecting off.
    std::ofstream("/etc/kvr/rng0").close();
    EXPECT_EQ(hub.updateEntropySeed(), kvr::result::entropyDisabled);
    EXPECT_FALSE(hub.isEntropyEnabledVerbosely());
    // The file is for the whole machine, not for one user, and would keep collecting switched off
    // for whatever runs next.
    std::filesystem::remove("/etc/kvr/rng0");
}

TEST_F(ProfilesTest, LogIsPrintedThroughFilters) {
    // The older entries lie in a file of their own, and finding "one" in the output proves that
    // both files are read.
    std::ofstream("/var/log/kvr.log.1")
        << "2024-07-01 12:30:00.52     | 812    | INFO      | <ivan> one\n";
    std::ofstream("/var/log/kvr.log")
        << "2024-07-02 12:30:00.52     | 812    | DEBUG     | <anna> two\n"
           "2024-07-03 12:30:00.52     | 812    | ERROR     | three\n";
    const auto print = [&](Bag bag) {
        // Only one capture of the output can be open at a time, so it is opened and fetched within
        // the same call.
        testing::internal::CaptureStdout();
        EXPECT_EQ(run(Command::PrintEvents, bag), 0);
        return testing::internal::GetCapturedStdout();
    };
    // Without a category, entries of the DEBUG level are left out; they have to be asked for by
    // name.
    EXPECT_THAT(print({}), testing::AllOf(HasSubstr("one"), HasSubstr("three"),
                                          testing::Not(HasSubstr("two"))));
    // An entry without a user in angle brackets, like "three", belongs to nobody and drops out
    // under this filter.
    EXPECT_EQ(print(bagOf({{Param::User, "ivan"}})), "2024-07-01 12:30:00 | INFO | ivan | one\n");
    // The entry was written at 12:30:00.52 and still falls within an end of 12:30:00, as fractions
    // of a second do not count.
    EXPECT_EQ(print(bagOf({{Param::LogCategory, "DEBUG"}, {Param::LogEnd, "02.07.2024:12:30:00"}})),
              "2024-07-02 12:30:00 | DEBUG | anna | two\n");
    // Categories are told apart by case: "info" is not INFO.
    EXPECT_EQ(run(Command::PrintEvents, bagOf({{Param::LogCategory, "info"}})),
              kvr::result::invalidParameters);
    EXPECT_EQ(run(Command::PrintEvents, bagOf({{Param::LogStart, "today"}})),
              kvr::result::invalidParameters);
}

}  // namespace
