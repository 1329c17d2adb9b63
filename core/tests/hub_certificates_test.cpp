// Certificates, revocation lists and trusted servers, for a user and for root.
#include <nlohmann/json.hpp>

#include "common/base64.h"
#include "core/certs/certstorage.h"
#include "core/certs/encoding.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

const testbed::Extensions client{{NID_ext_key_usage, "clientAuth"}},
    gateway{{NID_ext_key_usage, "serverAuth"}};

struct CertificatesTest : HubTest {
    FrontEnd hub;
    const testbed::Authority root{"Root"}, other{"Other"};

    void SetUp() override {
        HubTest::SetUp();
        if (IsSkipped()) return;
        // Starts without authorities, so that the indexes in the tests count from 0.
        std::filesystem::remove_all("/etc/kvr/cert/ca");
        std::filesystem::create_directories("/etc/kvr/cert/ca");
        std::filesystem::create_directories("/etc/kvr/cert/crl");
    }

    int run(int command, Bag bag) { return hub.SendCommand(command, bag); }
    int add(const std::string& kind, const std::string& path, Bag bag = {}) {
        // What is empty stays out of the bag, so the command finds it missing rather than empty.
        if (!kind.empty()) bag.setParam(Param::CertKind, kind);
        if (!path.empty()) bag.setParam(Param::CertPath, path);
        return run(Command::AddCertificate, bag);
    }
    int remove(const std::string& kind, Bag bag) {
        bag.setParam(Param::CertKind, kind);
        return run(Command::DeleteCertificates, bag);
    }
    static std::string file(const std::string& name, const std::string& content) {
        // The stream is a temporary that closes at the semicolon, so the content is written before
        // the caller gets the path. An earlier file of that name is replaced.
        std::ofstream("/tmp/" + name) << content;
        return "/tmp/" + name;
    }
    static std::string pem(const std::string& der, const std::string& kind = "CERTIFICATE") {
        std::string text =
            kvr::encode64({reinterpret_cast<const unsigned char*>(der.data()), der.size()});
        // Breaks the lines after 64 characters. The step is 65 because each newline shifts the
        // rest: the first goes to 64, the second to 129. A text of exactly 64 gets none.
        for (std::size_t at = 64; at < text.size(); at += 65) text.insert(at, "\n");
        return "A certificate:\n-----BEGIN " + kind + "-----\n" + text + "\n-----END " + kind +
               "-----\n";
    }
    static std::list<int> stored(CertStorage::CertType type, const std::string& user = "ivan") {
        std::list<int> indexes;
        std::unique_ptr<CertStorage>(CertStorage::Open(user, type))->List(indexes);
        return indexes;
    }
};

TEST_F(CertificatesTest, UsersKeepTheirOwn) {
    const std::string user = file("user.cer", root.issue("ivan", 1, {}, client)),
                      server = file("server.pem", pem(root.issue("gw", 2, {}, gateway)));
    // From here on without root's rights. The two files above were written before that.
    const AsUser asUser;
    EXPECT_EQ(add("user", user), 0);
    // The same certificate again gets the index it already has, 0, and no second entry.
    EXPECT_EQ(add("user", user), 0);
    EXPECT_EQ(add("as", server), 0);
    for (const std::string kind : {"", "User", "tls"})
        EXPECT_EQ(add(kind, ""), kvr::result::invalidParameters);
    // The same file is accepted as "user" above, so the case of the kind matters.
    EXPECT_EQ(add("User", user), kvr::result::invalidParameters);
    // Refused even though it is the user's own name.
    EXPECT_EQ(add("user", user, bagOf({{Param::User, "ivan"}})), kvr::result::invalidParameters);
    EXPECT_EQ(add("user", "/nowhere"), kvr::result::unknownError);

    // Bundles and chains hold more than the user's certificate.
    const std::string own = root.issue("ivan", 3, {}, client), ca = root.certificate();
    // The user's certificate is found behind the authority or before it, in binary or in PEM. It
    // is stored once, so the index is 1 each time. A bundle with nothing but an authority is
    // refused.
    EXPECT_EQ(add("user", file("a.P7B", testbed::bundle({ca, own}))), 1);
    EXPECT_EQ(add("user", file("b.pem", pem(ca) + pem(own))), 1);
    EXPECT_EQ(add("user", file("c.p7b", pem(testbed::bundle({own, ca}), "PKCS7"))), 1);
    EXPECT_EQ(add("user", file("d.p7b", testbed::bundle({ca}))), kvr::result::invalidCertificate);
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(0, 1));
}

TEST_F(CertificatesTest, OneOfTwinsIsDeleted) {
    // Subject and issuer are the same and only the serial number differs, so the names cannot tell
    // the two apart, but the index can.
    for (const long serial : {1, 2})
        EXPECT_GE(add("user", file("user.cer", root.issue("ivan", serial, {}, client))), 0);
    EXPECT_EQ(add("user", file("anna.cer", root.issue("anna", 3, {}, client))), 2);
    EXPECT_EQ(remove("user", {}), kvr::result::invalidParameters);
    EXPECT_EQ(remove("", bagOf({{Param::SubjectName, "ivan"}})), kvr::result::invalidParameters);
    EXPECT_EQ(remove("user", bagOf({{Param::SubjectName, "boris"}})), kvr::result::entryNotFound);
    EXPECT_EQ(remove("user", bagOf({{Param::CertIndex, "1"}})), 0);
    // Indexes are not moved up after a deletion: the third certificate keeps its 2.
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(0, 2));
    // By now these names fit one certificate only, the twin with index 0.
    EXPECT_EQ(remove("user", bagOf({{Param::SubjectName, "ivan"}, {Param::IssuerName, "Root"}})),
              0);
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(2));
}

TEST_F(CertificatesTest, TheServiceKeepsTheMachines) {
    const std::string ca = root.certificate(),
                      chain = file("chain.pem", pem(root.issue("ivan", 1, {}, client)) + pem(ca) +
                                                    pem(other.certificate())),
                      user = file("user.cer", root.issue("ivan", 1, {}, client));
    ServiceSocket service("/tmp/kvrcfgs.soc");
    const auto request = [&] {
        // heard() empties its list, so each call sees what came since the last one, and looks at
        // the first message. If nothing came, the object is empty and differs from what a test
        // expects.
        const auto heard = service.heard();
        return nlohmann::json::parse(heard.empty() ? "{}" : heard.at(0).second);
    };
    const AsUser asUser;
    hub.initCmdIface();
    EXPECT_EQ(add("", user), kvr::result::noAuthoritiesInFile);
    EXPECT_EQ(add("ca", "/nowhere"), -4);
    // Both were turned down before anything was sent.
    EXPECT_THAT(service.heard(), IsEmpty());
    EXPECT_EQ(add("", chain, bagOf({{Param::User, "ivan"}})), 0);
    const std::string sent = kvr::decode64(request().at("data").get<std::string>());
    // Of the three certificates in the chain the user's is no authority, so two go to the service.
    EXPECT_THAT(kvr::readCertificates({sent.begin(), sent.end()}), SizeIs(2));
    // Given content is passed on unchanged, even "abcd", which is no certificate.
    EXPECT_EQ(add("ca", "", bagOf({{Param::CertContent, "abcd"}})), 0);
    EXPECT_EQ(request(), nlohmann::json({{"type", 200}, {"user", ""}, {"data", "abcd"}}));

    // The service need not share this working directory, so the relative name has to arrive as a
    // full path. For a list the path is sent and not the content, which is also why content is
    // refused below.
    std::filesystem::current_path("/tmp");
    EXPECT_EQ(add("crl", "list.crl"), 0);
    EXPECT_EQ(request(), nlohmann::json({{"type", 202}, {"user", ""}, {"data", "/tmp/list.crl"}}));
    EXPECT_EQ(add("crl", "", bagOf({{Param::CertContent, "abcd"}})),
              kvr::result::invalidParameters);
    // The working directory belongs to the whole process, so it is put back.
    std::filesystem::current_path("/");
}

TEST_F(CertificatesTest, EachOfTheMachinesIsDeletedByTheService) {
    EXPECT_EQ(
        add("ca", file("all.p7b", testbed::bundle({root.certificate(), other.certificate()}))),
        1);  // by root itself
    EXPECT_EQ(add("ca", file("user.cer", root.issue("ivan", 1, {}, client))),
              kvr::result::noAuthoritiesInFile);
    EXPECT_EQ(add("ca", "/tmp/all.p7b", bagOf({{Param::User, "ivan"}})),
              kvr::result::invalidParameters);
    EXPECT_THAT(stored(CertStorage::CaCerts), ElementsAre(0, 1));

    int result = -7;  // of the first
    ServiceSocket service("/tmp/kvrcfgs.soc", [&](service::Client& client, const auto&) {
        // The first request fails with -7, and those after it succeed.
        ServiceSocket::finish(client, std::exchange(result, 0));
    });
    const Bag all = bagOf({{Param::Valid, ""}});
    {
        const AsUser asUser;
        hub.initCmdIface();
        // The command returns the first failure but does not stop at it: the second authority is
        // requested as well.
        EXPECT_EQ(remove("ca", all), -7);
        // nlohmann::json writes its keys in alphabetical order, so the requests can be compared as
        // text.
        EXPECT_THAT(service.heard(), ElementsAre(Pair(201, R"({"data":0,"type":201,"user":""})"),
                                                 Pair(201, R"({"data":1,"type":201,"user":""})")));
        EXPECT_EQ(remove("crl", all), kvr::result::entryNotFound);
    }
    // The test's service deleted nothing, so both authorities are still there. Root's command has
    // to remove them itself, since a request to this service would leave them in place.
    EXPECT_EQ(remove("ca", all), 0);
    EXPECT_THAT(stored(CertStorage::CaCerts), IsEmpty());
}

TEST_F(CertificatesTest, RootTrustsServersForEverybody) {
    testbed::addUser("anna", 1001);
    testbed::addUser("boris", 1002);
    std::filesystem::remove(Personals("boris", "").CfgPath());
    // One user's unreadable configuration must not spoil the command for the others, so adding a
    // server below still returns 0.
    std::filesystem::create_directory("/home/boris/.kvr/cfg");  // nobody can read that
    const auto trusted = [](const std::string& user) {
        std::vector<DistinguishedName> servers;
        Config(Personals(user, "").CfgPath()).ListServers(servers);
        std::vector<std::string> names;
        for (const auto& server : servers) names.push_back(server.name + "/" + server.commonName);
        return names;
    };
    const auto trust = [&](Bag bag) { return run(Command::AddTrustedServer, bag); };
    // Neither a name for the server nor a subject is enough alone. Together, as with the unit
    // below, they are.
    EXPECT_EQ(trust(bagOf({{Param::Name, "gw"}})), kvr::result::invalidParameters);
    EXPECT_EQ(trust(bagOf({{Param::SubjectName, "gw"}})), kvr::result::invalidParameters);
    EXPECT_EQ(trust(bagOf({{Param::CertPath, file("letter", "a letter")}})),
              kvr::result::certificateNotLoaded);
    EXPECT_EQ(trust(bagOf({{Param::Name, "gw"}, {Param::SubjectUnit, "IT"}})), 0);
    EXPECT_EQ(trust(bagOf({{Param::Name, "gw"}, {Param::SubjectUnit, "IT"}})),
              kvr::result::alreadyExists);
    const Bag certificate =
        bagOf({{Param::CertPath, file("gw.cer", root.issue("gw1", 1, {}, gateway))}});
    {
        const AsUser asUser;
        // Run by a user, the command changes that user's configuration only: gw1 does not appear
        // in the other list below.
        EXPECT_EQ(trust(certificate), 0);
    }
    // The part behind the slash is the common name, which is empty where only a unit was given.
    // From a certificate both parts are filled.
    EXPECT_THAT(trusted("ivan"), ElementsAre("gw/", "gw1/gw1"));
    EXPECT_THAT(trusted("anna"), ElementsAre("gw/"));

    EXPECT_EQ(run(Command::DeleteTrustedServer, {}), kvr::result::invalidParameters);
    EXPECT_EQ(run(Command::DeleteTrustedServer, bagOf({{Param::Name, "gw2"}})),
              kvr::result::entryNotFound);
    // The name alone selects the entry, although it was added with a unit.
    EXPECT_EQ(run(Command::DeleteTrustedServer, bagOf({{Param::Name, "gw"}})), 0);
    EXPECT_THAT(trusted("ivan"), ElementsAre("gw1/gw1"));
}

}  // namespace
