// What other users of the machine try with the service.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>

#include <ctime>
#include <fstream>
#include <future>

#include "core/certs/certstorage.h"
#include "core/certs/crlmanager.h"
#include "core/easy_net/httpclient.h"
#include "core/messages/codes.h"
#include "core/settings/usersettings.h"
#include "core/tests/webserver.h"
#include "core/users/personals.h"
#include "testbed/certificates/authority.h"
#include "testbed/service/failure.h"
#include "testbed/service/identity.h"
#include "testbed/service/tests/front.h"
#include "testbed/tunnel/network.h"

namespace {

using namespace std::chrono_literals;
using namespace service;
using std::chrono::steady_clock;

class NeighboursTest : public ServiceTest {
protected:
    static constexpr uid_t eve = 1001;

    static void SetUpTestSuite() {
        ServiceTest::SetUpTestSuite();
        if (!std::filesystem::exists("/home/eve")) testbed::addUser("eve", eve);
    }

    /// A process of eve's, which ends with the object.
    class Eve {
    public:
        explicit Eve(auto body, auto prepare) : process_(fork()) {
            if (process_ != 0) return;
            prepare();
            if (setuid(eve)) _exit(99);
            try {
                body();
            } catch (const std::exception& error) {
                std::puts(error.what());
                std::fflush(stdout);
                _exit(1);
            }
            _exit(0);
        }
        explicit Eve(auto body) : Eve(body, [] {}) {}
        ~Eve() {
            kill(process_, SIGKILL);
            waitpid(process_, nullptr, 0);
        }
        /// 0: it came to its end.
        int wait() const {
            siginfo_t end = {};
            waitid(P_PID, process_, &end, WEXITED | WNOWAIT);
            return end.si_status;
        }

    private:
        const pid_t process_;
    };

    static void storeCertificate(const std::string& user, const std::string& certificate,
                                 const CertMetadata& metadata = {}) {
        Personals(user, "");
        const std::unique_ptr<CertStorage> store(CertStorage::Open(user, CertStorage::UserCerts));
        const int index = store->Add(SecContainer(std::string_view(certificate)));
        ASSERT_EQ(store->SetMeta(metadata, index), 0);
    }
};

TEST_F(NeighboursTest, GetNobodyElsesKey) {
    const std::string key(2000, 'k'), folder = Personals("ivan", "").KeyPath() + "/0000";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/key") << key;
    for (const auto& path : {folder, folder + "/key"}) {
        ASSERT_EQ(chown(path.c_str(), ivan, ivan), 0);
        ASSERT_EQ(chmod(path.c_str(), 0700), 0);
    }
    CertMetadata metadata;
    metadata.add(CertMetadata::KeyStoragePath, "/home/ivan");
    metadata.add(CertMetadata::KeyStorageType, KeyStorage::FS);
    metadata.add(CertMetadata::KeyIndex, 0);
    _Account profile("office");
    profile.userConfig.cert = "0000";
    for (const std::string user : {"ivan", "eve"}) {
        storeCertificate(user, testbed::Authority("Root").issue(user, 1), metadata);
        Identity identity({user, profile, {}, {}});
        if (user == "ivan")
            EXPECT_FALSE(identity.key().empty());
        else
            EXPECT_THROW(identity.key(), Failure);
    }
    struct stat status;
    for (const char* path : {"/home/ivan/.kvr", "/home/ivan/.kvr/key"}) {
        ASSERT_EQ(stat(path, &status), 0);
        EXPECT_EQ(status.st_uid, ivan) << path;
    }
}

TEST_F(NeighboursTest, ImportOnlyWhatTheyMayRead) {
    std::ofstream("/etc/secret.crl") << testbed::Authority("Root").revocationList({});
    ASSERT_EQ(chmod("/etc/secret.crl", 0600), 0);
    const Eve intruder([] {
        const Front front("/tmp/kvrcfgs.soc");
        for (const char* file : {"/etc/secret.crl", "/etc/missing.crl"}) {
            front.send(Change::ImportCrl,
                       nlohmann::json{{"data", file}, {"type", 202}, {"user", "eve"}}.dump());
            if (front.answers().back() != final(kvr::result::invalidCrl))
                throw std::runtime_error(file);
        }
    });
    EXPECT_EQ(intruder.wait(), 0);
    EXPECT_EQ(change(Change::ImportCrl, "/etc/secret.crl").back(), final(0));
}

TEST_F(NeighboursTest, HoldNobodyUp) {
    const auto threads = [] {
        using Entries = std::filesystem::directory_iterator;
        return std::distance(Entries("/proc/self/task"), Entries());
    };
    const auto before = threads();
    for (const char* path : {"/tmp/kvrcmdm.soc", "/tmp/kvrcfgs.soc", "/tmp/kvrtlscmdm.soc"}) {
        const Eve intruder([&] {
            std::list<Front> fronts;
            for (int i = 0; i < 50; ++i) {
                const Front& front = fronts.emplace_back(path);
                for (int unread = 0; unread < 30; ++unread) front.send(Ask::Statistics, "{}");
                front.put(bytes(Ask::Statistics) + bytes((4 << 20) - 1));
            }
        });
        EXPECT_EQ(intruder.wait(), 0);
        const auto start = steady_clock::now();
        const Front front;
        front.send(Ask::Parameters);
        EXPECT_EQ(front.answers().back(), final(0));
        EXPECT_EQ(change(Change::GeneralSettings, nlohmann::json::object()).back(), final(0));
        EXPECT_LT(steady_clock::now() - start, 2s);
        EXPECT_LT(threads() - before, 60);
    }
}

/// Small requests can take long, as when the service has to read a long file of theirs.
TEST_F(NeighboursTest, PayBackTheTimeThatTheyTake) {
    const std::string file = UserSettings("eve").getPath();
    std::filesystem::create_directories(std::filesystem::path(file).parent_path());
    std::string numbers = "[0";
    while (numbers.size() < 2'000'000) numbers += ",0";
    std::ofstream(file) << numbers + "]";
    const Eve intruder([] {
        std::list<std::jthread> all;
        for (int i = 0; i < 100; ++i)
            all.emplace_back([] {
                for (const Front front("/tmp/kvrtlscmdm.soc");;) front.send(Tls::ListResources);
            });
    });
    std::this_thread::sleep_for(12s);
    const std::clock_t start = std::clock();  // whatever else the machine does
    const Front front("/tmp/kvrtlscmdm.soc");
    front.send(Tls::CountConnections);
    EXPECT_EQ(front.hear().first, Tell::ConnectionCount);
    EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
}

/// They could have mounted what never answers there.
TEST_F(NeighboursTest, LeadNowhereThroughTheirProcesses) {
    const Eve intruder([] {
        const UnixSocket hidden("/proc/" + std::to_string(getpid()) + "/root/tmp/eve");
        const std::string request = bytes(Ask::Locale) + bytes(0);
        Container data;
        data.Init(reinterpret_cast<const unsigned char*>(request.data()), 8);
        hidden.sendTo(data, "/tmp/kvrcmdm.soc");
        const Front open;
        open.send(Ask::Locale);
        open.answers();
        if (hidden.waitForData(0, 100'000) != 0) throw std::runtime_error("the service looked");
    });
    EXPECT_EQ(intruder.wait(), 0);
}

TEST_F(NeighboursTest, SpeakForNobodyElse) {
    const Front victim("/tmp/kvrcmdm.soc", "/tmp/victim");
    victim.put(bytes(Ask::Locale) + bytes(5));
    const auto ownTmp = [] {
        if (unshare(CLONE_NEWNS) || mount("/tmp", "/mnt", nullptr, MS_BIND, nullptr) ||
            mount("own", "/tmp", "tmpfs", 0, nullptr))
            _exit(98);
    };
    const Eve intruder(
        [] { Front("/mnt/kvrcmdm.soc", "/tmp/victim").send(Ask::Locale, "another"); }, ownTmp);
    EXPECT_EQ(intruder.wait(), 0);
    victim.put("ru_RU");
    EXPECT_EQ(victim.answers().back(), final(0));
}

TEST_F(NeighboursTest, WaitForTheirOwnRevocationListsOnly) {
    std::promise<void> release;
    const auto released = release.get_future().share();
    std::atomic<int> slow = 0, quick = 0;
    const WebServer silent({[&](auto& peer) {
        peer.request();
        ++slow;
        released.wait();
    }});
    const WebServer server({[&](auto& peer) {
        peer.request();
        ++quick;
    }});
    const std::string wanted = "http://127.1:" + std::to_string(server.port());
    std::string points = "URI:" + wanted;  // the last in line
    for (int i = 0; i < 8; ++i)
        points += ",URI:http://" + silent.address() + '/' + std::to_string(i);
    storeCertificate("eve", testbed::Authority("Root").issue(
                                "eve", 1, {}, {{NID_crl_distribution_points, points}}));
    EXPECT_EQ(change(Change::AddCrlPoints, {"http://" + server.address()}).back(), final(0));

    const auto update = [](const Front& front) {
        front.send(Change::UpdateCrls, R"({"data":null,"type":204,"user":"ivan"})");
        EXPECT_EQ(front.hear(), final(0));
    };
    const Front first("/tmp/kvrcfgs.soc"), second("/tmp/kvrcfgs.soc");
    update(first);
    EXPECT_EQ(first.hear().first, Tell::CrlsNotUpdated);
    while (slow == 0) std::this_thread::sleep_for(1ms);
    // Nothing else waits for a download, and who comes meanwhile gets one of his own.
    EXPECT_EQ(change(Change::RemoveCrlPoints, {1}).back(), final(0));
    EXPECT_EQ(change(Change::AddCrlPoints, {wanted}).back(), final(0));
    EXPECT_EQ(quick, 1);
    update(second);
    EXPECT_EQ(second.hear().first, Tell::CrlsNotUpdated);
    EXPECT_EQ(quick, 2);
    release.set_value();
}

TEST_F(NeighboursTest, LoadNoRevocationListTwice) {
    const WebServer server("HTTP/1.1 404 None\r\nContent-Length: 0\r\n\r\n");
    std::string points = "URI:http://" + server.address();
    for (int i = 1; i < 30; ++i)
        points += ",URI:http://" + server.address() + '/' + std::to_string(i);
    const testbed::Authority authority(
        "Root", nullptr, {},
        {{NID_basic_constraints, "critical,CA:TRUE"}, {NID_crl_distribution_points, points}});
    const std::unique_ptr<CertStorage> store(CertStorage::Open("", CertStorage::CaCerts));
    const int index = store->Add(SecContainer(std::string_view(authority.certificate())));
    const Front front("/tmp/kvrcfgs.soc");
    front.send(Change::UpdateCrls, R"({"data":null,"type":204,"user":"ivan"})");
    EXPECT_EQ(front.hear(), final(0));
    EXPECT_EQ(front.hear().first, Tell::CrlsNotUpdated);
    EXPECT_EQ(server.requests.size(), 30U);
    store->Del(index);
}

TEST_F(NeighboursTest, HoldNobodyUpWithSlowServers) {
    const WebServer slow({[](auto& peer) {
        peer.request();
        peer.send("HTTP/1.1 200 OK\r\n");
        while (peer.send("A: b\r\n")) std::this_thread::sleep_for(10ms);
    }});
    const std::string list = testbed::Authority("Root").revocationList({});
    const WebServer quick("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(list.size()) +
                          "\r\n\r\n" + list);
    const auto port = [](const WebServer& server) { return std::to_string(server.port()); };
    CrlManager::saveUserCdps(  // in this order
        {"http://127.0.0.1:" + port(slow), "http://127.1:" + port(quick)});
    const Front front("/tmp/kvrcfgs.soc");
    front.send(Change::UpdateCrls, R"({"data":null,"type":204,"user":"ivan"})");
    EXPECT_EQ(front.hear(), final(0));
    EXPECT_EQ(front.hear(), Told(Tell::CrlsNotUpdated, "Some revocation lists take long to load"));
    EXPECT_EQ(quick.requests.size(), 1U);
    const auto start = steady_clock::now();
    service_.reset();
    EXPECT_LT(steady_clock::now() - start, 3s);
    CrlManager::saveUserCdps({});
}

TEST_F(NeighboursTest, HoldNobodyUpWithHomesThatNeverAnswer) {
    CrlManager::saveUserCdps({});
    const int server = open("/dev/fuse", O_RDWR | O_CLOEXEC);  // nobody reads its questions
    const std::string options =
        "allow_other,rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(server);
    ASSERT_EQ(mount("gone", "/home/eve", "fuse", 0, options.c_str()), 0);
    const std::shared_ptr<void> end(nullptr, [=](void*) {
        close(server);
        umount2("/home/eve", MNT_DETACH);
    });
    const Front front("/tmp/kvrcfgs.soc");
    for (int i = 0; i < 2; ++i) {
        front.send(Change::UpdateCrls, R"({"data":null,"type":204,"user":"ivan"})");
        EXPECT_EQ(front.hear(), final(0));
        EXPECT_EQ(front.hear().first, Tell::CrlsUpdated);
    }
    service_.reset();
}

/// What serves this machine may trust whoever asks from here.
TEST_F(NeighboursTest, LeadNoDownloadToThisMachine) {
    testbed::run(
        "ip route add 192.0.2.0/24 dev lo src 127.0.0.1 && nft add table ip t && "
        "nft 'add chain ip t elsewhere { type nat hook output priority -100; }' && "
        "nft 'add rule ip t elsewhere ip daddr 192.0.2.1 dnat to 127.0.0.1'");
    const WebServer own("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    const WebServer other("HTTP/1.1 302 There\r\nLocation: http://" + own.address() + "\r\n\r\n");
    const auto get = [&](const std::string& host) {
        const std::string url = "http://" + host + ":" + std::to_string(other.port());
        return HttpClient().get(easy_net::http::Url(url)).status_code;
    };
    EXPECT_EQ(get("192.0.2.1"), 302U);
    EXPECT_EQ(get("127.0.0.1"), 200U);
}

}  // namespace
