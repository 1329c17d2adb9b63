#include "core/certs/crlmanager.h"

#include <gmock/gmock.h>

#include <ctime>
#include <list>

#include "common/tests/fulldisk.h"
#include "core/log/log.h"
#include "core/tests/certstores.h"
#include "core/tests/webserver.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

constexpr std::time_t day = 24 * 60 * 60;

/// A revocation list. Its authority is known to nobody.
std::string crl(const std::string& issuer, testbed::Period period = {}) {
    return testbed::Authority(issuer).revocationList({}, period);
}

std::string answer(const std::string& content) {
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(content.size()) + "\r\n\r\n" +
           content;
}

struct Lines final : kvr::log::Target {
    std::string id() const override { return "test"; }
    void write(int, const std::string& text, const std::string&) override { lines.push_back(text); }
    std::vector<std::string> lines;
};

class CrlManagerTest : public CertStores {
protected:
    void SetUp() override {
        CertStores::SetUp();
        kvr::log::add_target(log);
    }
    void TearDown() override {
        kvr::log::drop_targets();
        CertStores::TearDown();
    }

    /// Every file of the store of revocation lists with its content.
    static std::map<std::string, std::string> store() {
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator("/etc/kvr/cert/crl"))
            if (entry.is_regular_file()) files[entry.path().string().substr(18)] = read(entry);
        return files;
    }

    std::list<std::string> update(const CrlManager::Urls& urls,
                                  std::chrono::milliseconds limit = std::chrono::minutes(1)) {
        std::mutex changes;
        return manager.updateCrls(urls, changes, limit);
    }

    CrlManager manager{"ann"};
    const std::shared_ptr<Lines> log = std::make_shared<Lines>();
};

TEST_F(CrlManagerTest, KeepsThePointsOfAdministrators) {
    EXPECT_THAT(CrlManager::loadUserCdps(), IsEmpty());
    EXPECT_TRUE(manager.appendUserCdps({"http://b/", "http://A/x", "http://b/"}));
    EXPECT_EQ(read("/etc/kvr/cdps.conf"), "http://b/\nhttp://A/x\n");
    EXPECT_THAT(CrlManager::loadUserCdps(), ElementsAre("http://A/x", "http://b/"));

    // By name, in lower case if need be, and by position.
    EXPECT_TRUE(manager.modifyUserCdps({{"http://a/x", "http://b/"}, {"http://b/", "http://c/"}}));
    EXPECT_THAT(CrlManager::loadUserCdps(), ElementsAre("http://b/", "http://c/"));
    EXPECT_TRUE(manager.modifyUserCdps(std::map<int, std::string>{{1, "http://D/"}}));
    EXPECT_TRUE(manager.appendUserCdps({"http://e/"}));
    EXPECT_THAT(CrlManager::loadUserCdps(), ElementsAre("http://D/", "http://c/", "http://e/"));

    for (const int position : {0, -1, 4}) {
        EXPECT_FALSE(manager.removeUserCdps({"http://c/"}, {position}));
        EXPECT_FALSE(manager.modifyUserCdps(std::map<int, std::string>{{position, "http://x/"}}));
    }
    EXPECT_FALSE(manager.removeUserCdps({"http://x/"}, {1}));
    {
        const FullDisk full(10);
        EXPECT_FALSE(manager.appendUserCdps({"http://y/"}));
    }
    EXPECT_FALSE(manager.modifyUserCdps({{"http://c/", "http://y/"}, {"http://x/", "http://z/"}}));
    EXPECT_EQ(CrlManager::loadUserCdps().size(), 3U);
    EXPECT_TRUE(manager.removeUserCdps({"http://d/"}, {3}));
    EXPECT_THAT(CrlManager::loadUserCdps(), ElementsAre("http://c/"));
}

TEST_F(CrlManagerTest, KnowsThePointsOfCertificates) {
    const testbed::Authority authority("one");
    const auto certificate = [&](const std::string& points) {
        return authority.issue("ann", 1, {}, {{NID_crl_distribution_points, points}});
    };
    write("/etc/kvr/cert/ca/0000/cert", certificate("URI:http://c/,URI:ldap://a/"));
    write("/home/ann/.kvr/cert/as/0000/cert", certificate("URI:http://b/"));
    write("/home/ann/.kvr/cert/user/0000/cert", "damaged");
    write("/home/ann/.kvr/cert/user/0001/cert", certificate("URI:http://c/"));
    write("/etc/kvr/cdps.conf", "http://d/\n\nhttp://b/");
    EXPECT_THAT(CrlManager::loadCertCdps({"nobody", "ann"}),
                ElementsAre("http://b/", "http://c/", "ldap://a/"));
    EXPECT_THAT(CrlManager::loadCertCdps({}), ElementsAre("http://c/", "ldap://a/"));
    EXPECT_THAT(CrlManager::loadAllCdps({"ann"}),
                ElementsAre("http://b/", "http://c/", "http://d/", "ldap://a/"));
}

/// A home may be on another disk, or where root can't go.
TEST_F(CrlManagerTest, FollowsTheLinksOfUsers) {
    write("/home/ann/.kvr/cert/user/0000/cert",
          testbed::Authority("one").issue("ann", 1, {},
                                          {{NID_crl_distribution_points, "URI:http://a/"}}));
    std::filesystem::rename("/home/ann/.kvr", "/home/ann/disk");
    std::filesystem::create_symlink("disk", "/home/ann/.kvr");
    ASSERT_EQ(lchown("/home/ann/.kvr", ann, ann), 0);
    EXPECT_THAT(CrlManager::loadCertCdps({"ann"}), ElementsAre("http://a/"));
}

TEST_F(CrlManagerTest, IsNotFilledWithPoints) {
    CrlManager::Urls points;
    for (int i = 0; i < 400'000; ++i) points.push_back("http://" + std::to_string(i));
    const std::clock_t start = std::clock();  // whatever else the machine does
    EXPECT_TRUE(manager.appendUserCdps(points));
    EXPECT_TRUE(manager.appendUserCdps(points));
    EXPECT_FALSE(manager.appendUserCdps({std::string(16 << 20, 'x')}));
    std::string lines;
    for (int i = 0; i < 200'000; ++i) lines += std::to_string(i) + '\n';
    EXPECT_FALSE(manager.appendUserCdps({lines}));
    write("/etc/kvr/cdps.conf", read("/etc/kvr/cdps.conf") + lines);
    EXPECT_TRUE(manager.removeUserCdps({"1"}, {})) << "too long a list can become shorter";
    EXPECT_TRUE(manager.removeUserCdps(CrlManager::loadUserCdps(), {}));
    EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
    EXPECT_THAT(CrlManager::loadUserCdps(), IsEmpty());

    const testbed::Authority authority("one");
    const auto issue = [&](int first) {
        std::string names = "URI:http://" + std::to_string(first);
        for (int i = 1; i < 101; ++i) names += ",URI:http://" + std::to_string(first + i);
        return authority.issue("ann", 1, {}, {{NID_crl_distribution_points, names}});
    };
    const std::string certificate = issue(0);
    write("/home/ann/.kvr/cert/user/0000/cert", certificate);
    EXPECT_EQ(CrlManager::loadCertCdps({"ann"}).size(), 100U);
    write("/home/ann/.kvr/cert/user/0000/cert", certificate + std::string(1 << 20, '\n'));
    EXPECT_THAT(CrlManager::loadCertCdps({"ann"}), IsEmpty());
    for (int i = 100; i < 160; ++i)
        write("/home/ann/.kvr/cert/user/0" + std::to_string(i) + "/cert", issue(1000 * i));
    EXPECT_EQ(CrlManager::loadCertCdps({"ann"}).size(), 5000U);
}

TEST_F(CrlManagerTest, StoresWhatPointsHave) {
    std::string list = crl("one");
    const WebServer server({[&](auto& peer) {
        peer.request();
        peer.send(answer(list));
    }});
    const std::string url = "http://ann:pw@" + server.address() + "/a.crl";
    EXPECT_THAT(update({"ldap:///CN=one?certificateRevocationList", url}), IsEmpty());
    EXPECT_THAT(log->lines, Contains(HasSubstr("<http://" + server.address() + "/a.crl>")));
    EXPECT_THAT(log->lines, Not(Contains(HasSubstr("pw"))));
    const auto before = store();
    EXPECT_EQ(before.at("0000/cert"), list);
    EXPECT_THAT(before.at("0000/meta"), HasSubstr(url));
    EXPECT_THAT(update({url}), IsEmpty());
    EXPECT_EQ(store(), before);
}

TEST_F(CrlManagerTest, FollowsAListThatHasMoved) {
    const std::string list = crl("one");
    std::string place;
    int requests = 0;
    const WebServer server({[&](auto& peer) {
        ++requests;
        const bool isThere = peer.request().starts_with("GET /lists/new.crl ");
        peer.send(isThere ? answer(list) : "HTTP/1.1 301 Moved\r\nlocation: " + place + "\r\n\r\n");
    }});
    const std::string site = server.address() + "/lists/", url = "http://" + site + "a.crl?/b";
    for (const std::string& good : {"http://" + site + "new.crl ", "//" + site + "new.crl",
                                    std::string("/lists/new.crl"), std::string("new.crl")}) {
        place = good;
        EXPECT_THAT(update({url}), IsEmpty()) << good;
        EXPECT_THAT(store().at("0000/meta"), HasSubstr(url)) << "where it is looked for again";
    }
    requests = 0;
    for (const char* bad : {"file:///etc/kvr/cdps.conf", "ldap://a/", ""}) {
        place = bad;
        EXPECT_THAT(update({url}), ElementsAre("HTTP 301")) << bad;
    }
    place = "/a b";
    EXPECT_THAT(update({url}), ElementsAre("invalid url format"));
    EXPECT_EQ(requests, 4);
    place = url;
    EXPECT_THAT(update({url}), ElementsAre("HTTP 301"));
    EXPECT_EQ(requests, 10);
}

TEST_F(CrlManagerTest, StopsAtItsLimit) {
    using namespace std::chrono;
    const WebServer server({[](auto& peer) {
        peer.request();
        peer.send("HTTP/1.1 200 OK\r\n");
        while (peer.send("A: b\r\n"))  // and so on
            std::this_thread::sleep_for(10ms);
    }});
    const auto start = steady_clock::now();
    EXPECT_EQ(update({"http://" + server.address(), "http://127.0.0.1:1/"}, 300ms).size(), 2u);
    EXPECT_LT(steady_clock::now() - start, 5s);
}

TEST_F(CrlManagerTest, NewKeysReplaceOldOnesInTime) {
    const testbed::Authority old("one"), renewed("one"), other("two");
    std::string list;
    const WebServer server({[&](auto& peer) {
        peer.request();
        peer.send(answer(list));
    }});
    const auto updateFrom = [&](const testbed::Authority& authority) {
        list = authority.revocationList({});
        EXPECT_THAT(update({"http://" + server.address()}), IsEmpty());
        return store().size() / 2;  // two files each
    };
    EXPECT_EQ(updateFrom(old), 1U);
    EXPECT_EQ(updateFrom(renewed), 2U);
    write("/etc/kvr/cert/crl/0000/cert", old.revocationList({}, {-2 * day, -day}));
    EXPECT_EQ(updateFrom(other), 3U);
    EXPECT_EQ(updateFrom(renewed), 2U);
    EXPECT_FALSE(store().contains("0000/cert"));
}

TEST_F(CrlManagerTest, KeepsItsListsWhenAPointFails) {
    std::string reply = answer(crl("one"));
    const WebServer server({[&](auto& peer) {
        peer.request();
        peer.send(reply);
    }});
    const std::string url = "http://" + server.address() + "/a.crl";
    EXPECT_THAT(update({url}), IsEmpty());
    const auto before = store();
    const struct {
        std::string reply, failure;
    } cases[] = {
        {"", "Failed to receive response"},
        {answer(crl("one")).substr(0, 200), "Failed to receive response"},
        {"HTTP/1.1 404\r\n\r\n", "Not Found"},
        {"HTTP/1.1 500 Your password has expired\r\n\r\n", "Internal Server Error"},
        {"HTTP/1.1 499 Renew it at evil.test\r\n\r\n", "HTTP 499"},
        {"HTTP/1.1 302 Found\r\n\r\n", "HTTP 302"},
        {answer("<html>Log in first</html>"), "file content is not valid"},
        {answer(crl("one", {-2 * day, -day})), "CRL has expired or is not yet valid"},
        {answer(crl("one", {day, 2 * day})), "CRL has expired or is not yet valid"},
    };
    for (const auto& [text, failure] : cases) {
        reply = text;
        EXPECT_THAT(update({url}), ElementsAre(failure));
        EXPECT_EQ(store(), before);
    }
    EXPECT_THAT(update({"http://127.0.0.1:1/", "HTTP://127.0.0.1/"}),
                ElementsAre("Failed to connect to server", "invalid url format"));
    EXPECT_EQ(store(), before);
}

TEST_F(CrlManagerTest, ImportsFilesThatTheUserMayRead) {
    write("/home/ann/old.crl", crl("one", {-2 * day, -day}));
    write("/home/ann/page.html", "<html/>");
    write("/root/secret.crl", crl("one"));
    ASSERT_EQ(chmod("/root/secret.crl", 0600), 0);
    ASSERT_EQ(mkfifo("/home/ann/pipe", 0666), 0);
    std::filesystem::create_symlink("old.crl", "/home/ann/link.crl");
    std::filesystem::create_symlink("/root/secret.crl", "/home/ann/roots.crl");
    for (const char* path : {"/home/ann/none", "/home/ann/page.html", "/home/ann/pipe", "/home",
                             "/root/secret.crl", "/home/ann/roots.crl"})
        EXPECT_FALSE(manager.importUserCrl(path, "ann")) << path;
    EXPECT_THAT(store(), IsEmpty());
    EXPECT_TRUE(manager.importUserCrl("/home/ann/link.crl", "ann"));
    EXPECT_EQ(store().size(), 1U);
    EXPECT_THAT(log->lines, Contains("User \"ann\" imported CRL (issuer: \"one\") from file "
                                     "\"/home/ann/link.crl\""));
}

}  // namespace
