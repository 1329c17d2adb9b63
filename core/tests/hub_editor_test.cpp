// Profiles as an editor makes and changes them.
#include <unistd.h>

#include "common/base64.h"
#include "core/certs/certstorage.h"
#include "core/messages/codes.h"
#include "core/request/entropyseed.h"
#include "core/tests/hub.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

struct EditorTest : HubTest {
    FrontEnd hub;
    const testbed::Authority authority{"Authority"};

    int add(Bag bag) { return hub.SendCommand(Command::AddProfile, bag); }
    int modify(Bag bag) { return hub.SendCommand(Command::ModifyProfile, bag); }

    /// A stored certificate without a key; as profiles call it.
    std::string certificate(long serial) const {
        const std::unique_ptr<CertStorage> store(CertStorage::Open("ivan", CertStorage::UserCerts));
        const int index = store->Add(
            SecContainer(authority.issue("ivan", serial, {}, {{NID_ext_key_usage, "clientAuth"}})));
        return "000" + std::to_string(index);
    }
    static std::string stored() {
        std::string text = read(Personals("ivan", "").CfgPath());
        std::erase_if(text, [](char c) { return c == '\t' || c == '\n'; });
        return text;
    }
    /// Files that keep seeds.
    static std::vector<std::string> seeds() {
        std::vector<std::string> files;
        for (const auto& file :
             std::filesystem::recursive_directory_iterator("/home/ivan/.kvr/seed"))
            if (file.is_regular_file()) files.push_back(file.path());
        return files;
    }
};

TEST_F(EditorTest, BagsThatMakeNoProfileAreRefused) {
    const std::string longest(128, 'a');
    const struct {
        Bag bag;
        int result;
    } cases[] = {
        {{}, -22},
        {bagOf({{Param::Name, ""}}), -22},
        {bagOf({{Param::Name, "it's"}}), kvr::result::forbiddenInProfileName},
        {bagOf({{Param::Name, "a"}, {Param::ProxyAuthType, "a\\b"}}),
         kvr::result::forbiddenInProxyAuth},
        {bagOf({{Param::Name, "a"}, {Param::ProxyLogin, "<b>"}}),
         kvr::result::forbiddenInProxyLogin},
        {bagOf({{Param::Name, "a"}, {Param::ProxyPassword, "\""}}),
         kvr::result::forbiddenInProxyPassword},
        {bagOf({{Param::Name, "a"}, {Param::Server, "a b"}}), kvr::result::forbiddenInAddress},
        {bagOf({{Param::Name, "a"}, {Param::Server, longest + "a"}}), kvr::result::addressTooLong},
        {bagOf({{Param::Name, "a"}, {Param::ProxyAddress, "a b"}}),
         kvr::result::forbiddenInProxyAddress},
        {bagOf({{Param::Name, "a"}, {Param::LocalAddress, "10.0.0.256"}}), -22},
        {bagOf({{Param::Name, "a"}, {Param::KeyPassword, std::string(66, 'x')}}),
         kvr::result::passwordTooLong},
        {bagOf({{Param::Name, "a"}}, {{Param::AuthType, 1}, {Param::RasVersion, 3}}), -22},
        {bagOf({{Param::Name, "a"}, {Param::CertPath, "/nowhere"}, {Param::KeyName, "key"}}), -14},
    };
    for (const auto& [bag, result] : cases) EXPECT_EQ(add(bag), result);
    EXPECT_THAT(stored(), Not(HasSubstr("<ACCOUNT>")));

    EXPECT_EQ(add(bagOf({{Param::Name, "a"}})), 0);
    addProfile("b", "secret");
    const std::string before = stored();
    for (const auto& [bag, result] : cases)
        EXPECT_EQ(modify(bag), result == kvr::result::forbiddenInProfileName
                                   ? kvr::result::noSuchProfile
                                   : result);
    EXPECT_EQ(modify(bagOf({{Param::Name, "nobody"}})), kvr::result::noSuchProfile);
    EXPECT_EQ(modify(bagOf({{Param::Name, "a"}, {Param::NewName, "b"}})),
              kvr::result::alreadyExists);
    EXPECT_EQ(modify(bagOf({{Param::Name, "a"}, {Param::NewName, "<b>"}})),
              kvr::result::forbiddenInProfileName);
    EXPECT_EQ(modify(bagOf({{Param::Name, "b"}, {Param::Login, ""}})),
              kvr::result::invalidParameters);
    EXPECT_EQ(stored(), before);
}

TEST_F(EditorTest, TextsThatAreStoredAlreadyAreTakenAsTheyAre) {
    const std::string name = "ООО \"Ромашка\"";  // as an administrator's file may bring it
    Bag imported = bagOf({{Param::Name, name},
                          {Param::ProxyAddress, "proxy"},
                          {Param::ProxyLogin, "o'hara"},
                          {Param::ProxyPassword, "\"'"}});
    EXPECT_EQ(add(imported), kvr::result::forbiddenInProfileName);
    imported.setParam(Param::WasStored, 1);
    ASSERT_EQ(add(imported), 0);

    // Front ends send back what they don't change.
    imported.delParam(Param::WasStored);
    imported.setParam(Param::NewName, name);
    imported.setParam(Param::Mtu, 1400);
    EXPECT_EQ(modify(imported), 0);
    EXPECT_EQ(profile(name).connection.params.mtu, 1400);
    imported.setParam(Param::NewName, name + "'");
    EXPECT_EQ(modify(imported), kvr::result::forbiddenInProfileName);
    imported.setParam(Param::NewName, "Ромашка");
    imported.setParam(Param::ProxyLogin, "o'connor");
    EXPECT_EQ(modify(imported), kvr::result::forbiddenInProxyLogin);
    imported.setParam(Param::ProxyLogin, "");
    EXPECT_EQ(modify(imported), 0);
    EXPECT_EQ(profile("Ромашка").connection.proxy.password, "\"'");
}

TEST_F(EditorTest, ProfilesHoldWhatTheBagBrings) {
    EXPECT_EQ(add(bagOf({{Param::Name, "b"}, {Param::Profile, "a"}})), 0);
    EXPECT_THAT(stored(), HasSubstr("<ACCOUNT><NAME>a</NAME><RAS_VERSION>4</RAS_VERSION>"
                                    "<USER>ivan</USER><AUTH_TYPE>0</AUTH_TYPE>"
                                    "<CONNECTIONS></CONNECTIONS></ACCOUNT>"));
    EXPECT_EQ(add(bagOf({{Param::Name, "a"}})), kvr::result::alreadyExists);

    // Addresses of the newer gateways become connections, those of the older ones stay apart.
    const Bag server = bagOf({{Param::Name, "v4"}, {Param::Server, "gw"}});
    EXPECT_EQ(add(server), 0);
    EXPECT_THAT(connections("v4"), ElementsAre("ras_gw gw 443 443 TCP"));
    EXPECT_EQ(
        add(bagOf({{Param::Name, "port"}, {Param::Server, "gw"}}, {{Param::ServerPort, 9000}})), 0);
    EXPECT_THAT(connections("port"), ElementsAre("ras_gw gw 9000 9000 UDP"));
    EXPECT_EQ(add(bagOf({{Param::Name, "v3"}, {Param::Server, "gw"}}, {{Param::RasVersion, 3}})),
              0);
    EXPECT_THAT(connections("v3"), IsEmpty());
    EXPECT_EQ(profile("v3").connection.address, "gw");

    // Secrets are kept only when asked to, a proxy only when it is used.
    Bag secrets = bagOf({{Param::Name, "asked"},
                         {Param::KeyPassword, "password"},
                         {Param::Pin, "1234"},
                         {Param::ProxyAddress, "proxy"}},
                        {{Param::UseProxy, 0}});
    EXPECT_EQ(add(secrets), 0);
    EXPECT_TRUE(profile("asked").userConfig.password.isEmpty());
    EXPECT_TRUE(profile("asked").userConfig.pin.isEmpty());
    EXPECT_EQ(profile("asked").connection.proxy.address, "");
    secrets.setParam(Param::Name, "kept");
    secrets.setParam(Param::StorePassword, 0);
    secrets.setParam(Param::MakeDefault, 0);
    EXPECT_EQ(add(secrets), 0);
    EXPECT_EQ(password(profile("kept").userConfig.password), "password");
    EXPECT_EQ(password(profile("kept").userConfig.pin), "1234");
    EXPECT_EQ(parameters().defAccount, "kept");
}

TEST_F(EditorTest, LoginsHaveASeedOfTheirOwn) {
    const auto login = [](const std::string& name) {
        return bagOf({{Param::Name, name}, {Param::Login, "ivan"}}, {{Param::AuthType, 1}});
    };
    EXPECT_EQ(add(login("a")), kvr::result::terminatedByUser);
    hub.entropy = std::string(39, 'e');
    EXPECT_EQ(add(login("a")), kvr::result::noEntropy);
    hub.entropy = std::string(40, 'e');
    std::ofstream("/etc/kvr/rng0").close();
    EXPECT_EQ(add(login("a")), kvr::result::entropyDisabled);
    std::filesystem::remove("/etc/kvr/rng0");
    EXPECT_THAT(seeds(), IsEmpty());
    EXPECT_EQ(add(login("a")), 0);

    // A seed that is there already is used.
    hub.entropy.clear();
    EntropySeedSettings settings("ivan");
    settings.seed = std::string(40, 's');
    ASSERT_TRUE(settings.save());
    EXPECT_EQ(add(login("b")), 0);
    for (const std::string& file : seeds()) {
        const std::string bytes = read(file);
        const auto container = crypto::createPcks15Container();
        ASSERT_TRUE(container->load({bytes.begin(), bytes.end()}));
        K4MaskedSecContainer<40> seed;
        const K4SecContainer key(kvr::decode64("+EuXrU4OWXNJdEv5OryzG+m7vnWJMwIoCaZnFrWQLOU="));
        EXPECT_EQ(container->extractSeed(seed, key), crypto::cryptoError::NoError);
    }

    // With a certificate a profile needs none. The last check may still refuse the change.
    const Bag refused = bagOf({{Param::Name, "a"}, {Param::NewName, "b"}}, {{Param::AuthType, 0}});
    EXPECT_EQ(modify(refused), kvr::result::alreadyExists);
    EXPECT_EQ(add(login("b")), kvr::result::alreadyExists);
    EXPECT_THAT(seeds(), SizeIs(2));
    EXPECT_EQ(modify(bagOf({{Param::Name, "a"}}, {{Param::AuthType, 0}})), 0);
    EXPECT_THAT(seeds(), SizeIs(1));
    EXPECT_EQ(profile("a").userConfig.login, "");
    EXPECT_EQ(profile("a").userConfig.keyMeta, "");
    EXPECT_EQ(modify(bagOf({{Param::Name, "a"}}, {{Param::AuthType, 1}})),
              kvr::result::invalidParameters);  // whose?
    Bag taken = login("a");
    taken.setParam(Param::NewName, "b");
    EXPECT_EQ(modify(taken), kvr::result::alreadyExists);
    EXPECT_THAT(seeds(), SizeIs(1));
    EXPECT_EQ(modify(login("a")), 0);
    EXPECT_THAT(seeds(), SizeIs(2));
}

TEST_F(EditorTest, ChangesLeaveTheRestAsItIs) {
    ServiceSocket service("/tmp/kvrcmdm.soc");
    hub.initCmdIface();
    addProfile("office", "secret");
    EXPECT_EQ(modify(bagOf({{Param::Name, "office"}, {Param::Profile, "x"}}, {{Param::Mtu, 1400}})),
              0);
    EXPECT_EQ(profile("office").connection.params.mtu, 1400);
    EXPECT_EQ(profile("office").userConfig.login, "ivan@office");
    EXPECT_EQ(password(profile("office").userConfig.password), "secret");
    EXPECT_THAT(service.heard(), SizeIs(1));

    EXPECT_EQ(modify(bagOf({{Param::Name, "office"},
                            {Param::NewName, "home"},
                            {Param::Server, "gw"},
                            {Param::Login, "anna"},
                            {Param::LoginPassword, "new"}},
                           {{Param::MakeDefault, 1}, {Param::ServerPort, 9000}})),
              0);
    EXPECT_EQ(parameters().defAccount, "home");
    EXPECT_EQ(password(profile("home").userConfig.password), "new");
    EXPECT_THAT(connections("home"), ElementsAre("ras_gw gw 443 9000 UDP"));
    EXPECT_THAT(service.heard(), SizeIs(2));  // the parameters and the profile

    EXPECT_EQ(modify(bagOf({{Param::Name, "home"}, {Param::NewName, "work"}})), 0);
    EXPECT_EQ(parameters().defAccount, "work");
}

TEST_F(EditorTest, SecretsBelongToTheirCertificate) {
    const std::string first = certificate(1), second = certificate(2);
    const auto change = [&](const std::string& index, Bag bag = {}) {
        bag.setParam(Param::Name, "office");
        bag.setParam(Param::CertIndex, index);
        EXPECT_EQ(modify(bag), 0);
        const _Account changed = profile("office");
        EXPECT_EQ(changed.userConfig.cert, index);
        return password(changed.userConfig.password) + password(changed.userConfig.pin);
    };
    const Bag secrets =
        bagOf({{Param::KeyPassword, "new"}, {Param::Pin, "99"}}, {{Param::StorePassword, 1}});
    EXPECT_EQ(add(bagOf({{Param::Name, "office"},
                         {Param::CertIndex, first},
                         {Param::KeyPassword, "old"},
                         {Param::Pin, "1"}},
                        {{Param::StorePassword, 1}})),
              0);
    EXPECT_EQ(change(first), "old1");
    EXPECT_EQ(change(second), "");
    EXPECT_EQ(change(first, secrets), "new99");
    EXPECT_EQ(change(""), "");

    // A key needs a certificate.
    const Bag key =
        bagOf({{Param::Name, "office"}, {Param::KeyName, "key"}}, {{Param::KeyStorageType, 2}});
    EXPECT_EQ(modify(key), kvr::result::certificateNotBound);
}

}  // namespace
