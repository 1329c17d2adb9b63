// Profiles from files.
#include <nlohmann/json.hpp>

#include "common/base64.h"
#include "core/certs/certstorage.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "k4proto/import/profile.h"
#include "testbed/certificates/authority.h"

namespace {

using nlohmann::json;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

constexpr const char* newPassword = "New1!";

struct ImportTest : HubTest {
    FrontEnd hub;
    const std::string files = importFiles();

    void SetUp() override {
        HubTest::SetUp();
        if (IsSkipped()) return;
        std::filesystem::remove_all("/etc/kvr/cert/ca");
        std::filesystem::create_directories("/etc/kvr/cert/ca");
        hub.answer = [](const std::string& question) {
            return question == "Enter the configuration file password" ? "profile"
                   : question.starts_with("password of ")              ? "key"
                   : question.find("Repeat?") != question.npos         ? "yes"
                                                                       : newPassword;
        };
        hub.complete = [](Bag& bag, unsigned int wanted) {
            if (wanted & HUI::KeyStorageWanted) bag.setParam(Param::KeyStorageType, 2);
            return 0;
        };
        hub.entropy = std::string(40, 'e');
    }

    int import(const std::string& file, Bag bag = {}) {
        bag.setParam(Param::ProfileFile, file.starts_with('/') ? file : files + "/" + file);
        return hub.SendCommand(Command::ImportProfile, bag);
    }
    /// A plain profile for the newer gateways.
    int importDocument(json document) {
        document["version"] = 4;
        std::ofstream("/tmp/profile.json") << document;
        return import("/tmp/profile.json");
    }
    std::unique_ptr<KeyStorage> keys(const UserInterface::ProfileKeyParams& place) {
        return std::unique_ptr<KeyStorage>(
            KeyStorage::Open(&hub, place.storagePath, "", place.storageType));
    }
    /// What a refused command could take from the profile "Office", or leave beside its key.
    std::string keyOfOffice() {
        const auto key = hub.getKeyParamsForProfile("Office");
        std::list<int> all;
        keys(key)->List(all);
        return "key " + std::to_string(key.containerIndex) + " of " + std::to_string(all.size()) +
               ", " + password(profile("Office").userConfig.password);
    }
    static std::list<int> stored(CertStorage::CertType type) {
        std::list<int> indexes;
        std::unique_ptr<CertStorage>(CertStorage::Open("ivan", type))->List(indexes);
        return indexes;
    }
};

TEST_F(ImportTest, WhatIsNoProfileIsRefused) {
    const auto version = [](int number) { return bagOf({}, {{Param::RasVersion, number}}); };
    std::ofstream("/tmp/letter") << "a letter";
    EXPECT_EQ(hub.SendCommand(Command::ImportProfile, *std::make_unique<Bag>()),
              kvr::result::invalidParameters);
    EXPECT_EQ(import("/nowhere"), -2);
    EXPECT_EQ(import("/tmp"), kvr::result::profileNotImported);
    EXPECT_EQ(import("/tmp/letter"), kvr::result::unknownFileFormat);
    EXPECT_EQ(import("/tmp/letter", version(4)), kvr::result::invalidProfileFile);
    EXPECT_EQ(import("v4.ts4", version(3)), kvr::result::invalidProfileFile);
    EXPECT_EQ(import("v3.apcfg", version(4)), kvr::result::invalidProfileFile);
    EXPECT_EQ(import("v3.apcfg", version(5)), kvr::result::unknownFileFormat);
    EXPECT_THAT(hub.asked, IsEmpty());
}

TEST_F(ImportTest, FilesOfAllKindsAreStoredWhole) {
    for (const std::string file : {"v4.ts4", "v4.json", "v3.apcfg"}) {
        SCOPED_TRACE(file);
        SetUp();
        hub.asked.clear();
        hub.storeAnswers = true;
        EXPECT_EQ(import(file), 0);
        std::vector<std::string> questions{"password of Office, 5 left", "new password of Office"};
        if (file != "v4.json")
            questions.insert(questions.begin(), "Enter the configuration file password");
        EXPECT_EQ(hub.asked, questions);

        const _Account office = profile("Office");
        EXPECT_EQ(parameters().defAccount, "Office");
        EXPECT_EQ(office.userConfig.cert, "0000");
        EXPECT_EQ(password(office.userConfig.password), newPassword);
        EXPECT_THAT(connections("Office"),
                    ElementsAre(file == "v3.apcfg" ? "gateway.test gateway.test 443 4433 UDP"
                                                   : "Main gateway.test 443 4433 TCP"));
        EXPECT_EQ(hub.getKeyContNameForProfile(office), "Office");
        EXPECT_THAT(stored(CertStorage::CaCerts), SizeIs(1));
        EXPECT_THAT(hub.shown, ElementsAre("6 Profile Office has been set as default profile"));
        hub.shown.clear();
    }
}

TEST_F(ImportTest, PasswordsMayBeMistyped) {
    EXPECT_EQ(
        import("v4.ts4", bagOf({{Param::FilePassword, "wrong"}, {Param::KeyPassword, "wrong"}})),
        0);
    EXPECT_THAT(hub.asked, ElementsAre(HasSubstr("Repeat? Attempts left: 4"),
                                       "Enter the configuration file password",
                                       HasSubstr("Repeat? Attempts left: 4"),
                                       "password of Office, 4 left", "new password of Office"));

    const auto answer = [&](const std::string& password, const std::string& decision) {
        hub.asked.clear();
        hub.answer = [=](const std::string& question) {
            return question.ends_with("continue?") || question.find("Repeat?") != question.npos
                       ? decision
                       : password;
        };
    };
    answer("wrong", "yes");
    EXPECT_EQ(import("v4.ts4"), kvr::result::tooManyAttempts);
    EXPECT_THAT(hub.asked, SizeIs(9));
    answer("wrong", "yes");
    EXPECT_EQ(import("v4.json"), kvr::result::wrongKeyPassword);
    answer("wrong", "yes");
    EXPECT_EQ(import("v3.apcfg", bagOf({{Param::FilePassword, "profile"}})),
              kvr::result::wrongKeyPassword);
    EXPECT_THAT(hub.asked, AllOf(SizeIs(5), Contains(EndsWith("1 left"))));
    answer("", "yes");
    EXPECT_EQ(import("v4.ts4"), kvr::result::terminatedByUser);
    EXPECT_THAT(hub.asked, SizeIs(2));

    // At the end of its input a terminal refuses everything, for ever.
    for (const std::string file : {"v4.ts4", "v4.json"}) {
        answer("", "no");
        EXPECT_EQ(import(file), kvr::result::terminatedByUser);
        EXPECT_THAT(hub.asked, SizeIs(20));
    }
}

TEST_F(ImportTest, WithoutTheServiceAnAdministratorGetsTheAuthorities) {
    const AsUser asUser;
    EXPECT_EQ(import("v4.json"), kvr::result::importedWithoutAuthorities);
    ASSERT_THAT(hub.shown, SizeIs(2));
    const std::string &notice = hub.shown.back(),
                      begin = "5 Root certificate temporarily saved to ";
    ASSERT_TRUE(notice.starts_with(begin));
    const std::string path = notice.substr(begin.size(), notice.find(". ") - begin.size());
    EXPECT_EQ(read(path), read(files + "/root.p7b"));
    profile("Office");
}

TEST_F(ImportTest, ManyAuthoritiesAreLeftToAnAdministrator) {
    json document = json::parse(read(files + "/v4.json"));
    std::vector<std::string> certificates;
    while (certificates.size() < 51)
        certificates.push_back(testbed::Authority("Authority").certificate());
    for (const std::size_t stored : {0, 50}) {
        SetUp();
        const std::string bundle = testbed::bundle(certificates);
        document["root"] = {
            kvr::encode64({reinterpret_cast<const unsigned char*>(bundle.data()), bundle.size()})};
        EXPECT_EQ(importDocument(document), stored ? 0 : kvr::result::importedWithoutAuthorities);
        EXPECT_THAT(this->stored(CertStorage::CaCerts), SizeIs(stored));
        certificates.pop_back();
    }
}

TEST_F(ImportTest, LoginsAndTheirConnectionsAreRead) {
    const auto to = [](const std::string& host, const std::string& name = {}) {
        return json{{"host", host}, {"name", name}};
    };
    const testbed::Authority root("Root");
    const std::string server = testbed::run("cat " + files + "/server.pem");
    const json document = {
        {"profiles",
         {{{"login", "anna"}, {"connections", {to("x"), to("x"), to("")}}},
          {{"default", true},
           {"connections", {to("b", "B"), {{"host", "c"}, {"tcpPort", 8443}}}}}}},
        {"server", {server}}};
    hub.complete = [](Bag& bag, unsigned int wanted) {
        EXPECT_EQ(wanted, HUI::NameWanted | HUI::LoginPasswordWanted);
        EXPECT_EQ(bag.getStrValue(Param::Name), "anna");
        bag.setParam(Param::LoginPassword, "secret");
        bag.setParam(Param::StorePassword, 1);
        return 0;
    };
    EXPECT_EQ(importDocument(document), -kvr::result::importedWithoutCertificate);
    EXPECT_THAT(connections("anna"),
                ElementsAre("c c 8443 4433 TCP", "B b 443 4433 TCP", "x x 443 4433 TCP",
                            "x_2 x 443 4433 TCP", "Connection_2  443 4433 TCP"));
    EXPECT_EQ(profile("anna").userConfig.authType, 1);
    EXPECT_EQ(profile("anna").userConfig.login, "anna");
    EXPECT_EQ(password(profile("anna").userConfig.password), "secret");
    EXPECT_EQ(parameters().defAccount, "anna");
    EXPECT_THAT(stored(CertStorage::ServerCerts), SizeIs(1));

    // A taken name is asked for again.
    hub.complete = [](Bag& bag, unsigned int wanted) {
        if (bag.strings.empty())
            bag.setParam(Param::Name, wanted == HUI::NameWanted ? "boris" : "");
        return 0;
    };
    EXPECT_EQ(importDocument(document), -kvr::result::importedWithoutCertificate);
    EXPECT_THAT(hub.shown, Contains("6 Error: Already exists"));
    EXPECT_EQ(profile("boris").userConfig.login, "anna");

    EXPECT_EQ(importDocument({{"profiles", json::array()}}), kvr::result::noProfileInFile);
    EXPECT_EQ(importDocument({{"profiles", {{{"cert_uuid", 1}}}}}),
              kvr::result::profileNotImported);  // without a name
    EXPECT_EQ(importDocument({{"profiles", {{{"name", ""}}}}}), kvr::result::invalidParameters);
    EXPECT_EQ(importDocument({{"profiles", {{{"name", "<b>"}}}}}),
              kvr::result::forbiddenInProfileName);
    hub.complete = nullptr;
    EXPECT_EQ(importDocument(document), kvr::result::terminatedByUser);
}

TEST_F(ImportTest, ProfilesMadeToDoHarmAreRefusedAtOnce) {
    const auto profileTo = [](json connections) {
        return json{{"profiles", {{{"name", "office"}, {"connections", std::move(connections)}}}}};
    };
    for (const json& port : {json(65537), json(-1), json("443")})
        EXPECT_EQ(importDocument(profileTo({{{"host", "a"}, {"tcpPort", port}}})),
                  kvr::result::profileNotImported)
            << port;
    const std::string deep(70000, '['), end(70000, ']');
    std::ofstream("/tmp/deep.json")
        << R"({"version":4,"profiles":[{"name":"office","x":)" << deep << end << "}]}";
    EXPECT_LT(import("/tmp/deep.json"), 0);

    EXPECT_EQ(importDocument(profileTo(json(10001, {{"host", "a"}}))),
              kvr::result::profileNotImported);

    const testbed::Authority authority("Authority");
    json servers = json::array();
    for (int i = 0; i < 60; ++i) {
        const std::string server =
            authority.issue("gateway", i, {}, {{NID_ext_key_usage, "serverAuth"}});
        servers.push_back(
            kvr::encode64({reinterpret_cast<const unsigned char*>(server.data()), server.size()}));
    }
    Bag bag;
    hub.importK3ProfileFromJson(
        {}, bag, {{"common", {{"as_address", "gw"}}}, {"auth", {{"server_cert_chains", servers}}}});
    EXPECT_THAT(stored(CertStorage::ServerCerts), SizeIs(50));

    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(importDocument(profileTo(json(4000, {{"host", "a"}}))),
              -kvr::result::importedWithoutCertificate);
    EXPECT_EQ(connections("office").back(), "a_4000 a 443 4433 TCP");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

TEST_F(ImportTest, ARefusedProfileLeavesTheStoredOneItsKeyAndPassword) {
    hub.storeAnswers = true;
    ASSERT_EQ(import("v4.json"), 0);
    const std::string before = keyOfOffice();
    EXPECT_EQ(before, "key 0 of 1, New1!");
    const auto complete = hub.complete;
    hub.complete = [&](Bag& bag, unsigned int wanted) {
        return bag.strings.empty() ? kvr::result::terminatedByUser : complete(bag, wanted);
    };
    for (const std::string name : {"Office", "<b>"}) {
        EXPECT_LT(import("v4.json", bagOf({{Param::Name, name}})), 0);
        EXPECT_EQ(keyOfOffice(), before) << name;
    }
    const std::tuple<const char*, json, int> cases[] = {
        {"/profiles/0/connections/0/host", "<b>", kvr::result::forbiddenInAddress},
        {"/server", {7}, kvr::result::profileNotImported},
    };
    for (const auto& [place, value, result] : cases) {
        json document = json::parse(read(files + "/v4.json"));
        document["profiles"][0]["name"] = "Second";
        document[json::json_pointer(place)] = value;
        EXPECT_EQ(importDocument(document), result);
        EXPECT_EQ(keyOfOffice(), before) << place;
    }
}

TEST_F(ImportTest, AProfileThatCannotBeWrittenLeavesTheStoredOneItsKey) {
    const std::string folder = "/home/ivan/.kvr", profiles = store().Path();
    testbed::run("mount -t tmpfs -o size=1m tmpfs " + folder);
    Personals("ivan", "");
    _Account large("Large");  // some pages of the disk
    large.connections.resize(200);
    ASSERT_EQ(store().AddAccount(large), 0);
    // Without a password to forget, nothing else writes the profiles first.
    ASSERT_EQ(import("v4.json"), 0);
    const std::string before = keyOfOffice();
    EXPECT_EQ(before, "key 0 of 1, ");
    const Bag second = bagOf({{Param::Name, "Second"}});

    testbed::run("mount --bind " + profiles + " " + profiles);
    testbed::run("mount -o remount,bind,ro " + profiles);
    EXPECT_EQ(import("v4.json", second), kvr::result::profileNotImported);
    EXPECT_EQ(keyOfOffice(), before);
    testbed::run("umount " + profiles);

    const std::string ballast = folder + "/ballast";
    std::ofstream(ballast) << std::string(1 << 20, 'b');
    while (import("v4.json", second) < 0) {
        const auto size = std::filesystem::file_size(ballast);
        ASSERT_EQ(keyOfOffice(), before) << size;
        std::filesystem::resize_file(ballast, size - 4096);
    }
    EXPECT_EQ(keyOfOffice(), "key 1 of 2, ");
    testbed::run("umount " + folder);
}

TEST_F(ImportTest, ARefusedChangeLeavesTheKeyWhereItIs) {
    hub.storeAnswers = true;
    ASSERT_EQ(import("v4.json"), 0);
    const auto key = hub.getKeyParamsForProfile("Office");
    const auto storage = keys(key);
    SecContainer copy;
    ASSERT_GT(storage->Get(copy, key.containerIndex, -1), 0);
    const int index = storage->Add(copy);
    const std::string before = keyOfOffice();
    EXPECT_EQ(before, "key 0 of 2, New1!");

    const auto moveKey = [&](int command, Bag bag) {
        bag.setParam(Param::AuthType, 0);
        if (!bag.isParamExists(Param::CertIndex)) bag.setParam(Param::CertIndex, "0000");
        bag.setParam(Param::KeyStorageType, key.storageType);
        bag.setParam(Param::KeyStoragePath, key.storagePath);
        bag.setParam(Param::KeyIndex, index);
        bag.setParam(Param::KeyName, key.containerName);
        bag.setParam(Param::KeyPassword, newPassword);
        return hub.SendCommand(command, bag);
    };
    addProfile("Second");
    const std::string stranger = testbed::Authority("Authority").issue("anna", 1);
    std::unique_ptr<CertStorage>(CertStorage::Open("ivan", CertStorage::UserCerts))
        ->Add(SecContainer(std::string_view(stranger)));
    const std::string certificate = files + "/user.cer";
    const std::tuple<int, Bag, int> cases[] = {
        // The first of two certificates would take the key.
        {Command::AddProfile,
         bagOf(
             {{Param::Name, "Third"}, {Param::CertPath, certificate}, {Param::CertIndex, "0001"}}),
         kvr::result::keyOfAnotherCertificate},
        {Command::ModifyProfile,
         bagOf({{Param::Name, "Second"}, {Param::CertPath, certificate}, {Param::CertIndex, "no"}}),
         -4},
        {Command::AddProfile, bagOf({{Param::Name, "Office"}}), kvr::result::alreadyExists},
        {Command::AddProfile, bagOf({{Param::Name, "Third"}, {Param::Login, "<b>"}}),
         kvr::result::invalidParameters},
        {Command::ModifyProfile, bagOf({{Param::Name, "Second"}, {Param::NewName, "Office"}}),
         kvr::result::alreadyExists},
        {Command::ModifyProfile, bagOf({{Param::Name, "Office"}, {Param::Login, "<b>"}}),
         kvr::result::invalidParameters},
    };
    for (const auto& [command, bag, result] : cases) {
        EXPECT_EQ(moveKey(command, bag), result);
        EXPECT_EQ(keyOfOffice(), before) << command << ", " << bag.strings.back().value;
    }
    // What is accepted takes the password from all profiles with this certificate.
    EXPECT_EQ(moveKey(Command::ModifyProfile, bagOf({{Param::Name, "Second"}})), 0);
    EXPECT_EQ(keyOfOffice(), "key 1 of 2, ");
}

TEST_F(ImportTest, OlderProfilesAreRead) {
    const auto import = [&](const json& document) {
        Bag bag;
        return hub.importK3ProfileFromJson({}, bag, document);
    };
    EXPECT_EQ(import({{"common", json::object()}}), kvr::result::profileNotImported);
    EXPECT_THAT(hub.shown,
                ElementsAre("6 Error: Configuration file does not contain the common section"));
    const json common = {
        {"connection_name", "a"}, {"as_address", "gw"}, {"as_port", 8443}, {"protocol", 0}};
    EXPECT_EQ(import({{"common", common}, {"proxy", {{"address", "p"}}}}),
              kvr::result::profileNotImported);
    EXPECT_EQ(import({{"common", {{"connection_name", 7}}}}), kvr::result::profileNotImported);
    EXPECT_EQ(import({{"common", {{"as_port", 65537}}}}), kvr::result::profileNotImported);
    EXPECT_EQ(import({{"common", common},
                      {"proxy", {{"use_proxy", true}, {"address", "p"}, {"port", 3128}}}}),
              -kvr::result::importedWithoutCertificate);
    EXPECT_THAT(connections("a"), ElementsAre("gw gw 8443 4433 TCP"));
    EXPECT_EQ(profile("a").connection.proxy.address, "p");
    EXPECT_EQ(profile("a").connection.proxy.port, 3128);
    EXPECT_EQ(profile("a").connections.front().proxy, profile("a").connection.proxy);
    EXPECT_EQ(parameters().defAccount, "");
    EXPECT_EQ(
        import({{"common", {{"connection_name", "b"}, {"as_address", "gw"}, {"protocol", 0}}}}),
        -kvr::result::importedWithoutCertificate);
    EXPECT_THAT(connections("b"), ElementsAre("gw gw 4433 4433 TCP"));
    EXPECT_EQ(import({{"common", {{"as_address", "gw"}}}}),
              -kvr::result::importedWithoutCertificate);
    EXPECT_THAT(read(Personals("ivan", "").CfgPath()), HasSubstr("<NAME>ras3_profile_20"));
}

}  // namespace
