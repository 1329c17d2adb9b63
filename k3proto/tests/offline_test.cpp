/*
 * Plays scripted connections and compares the events that a Monitor collected with the expected
 * story. The ports in the settings choose the script, and the Store decides whether the login goes
 * on. Other tests look at how a connection ends: by disconnect(), without a key file, or when the
 * client is destroyed first. Store and Monitor are declared before the client that refers to them,
 * so they outlive it.
 */
#include "k3proto/offline.h"

#include "k3proto/tests/monitor.h"

using namespace K3Proto;

namespace {

// Knows the id "client" alone and leaves the credentials as they were. The count in used tells
// whether the run came as far as afterCredentials().
struct Store : ICredProvider {
    bool getCredentials(const ClientId& id, Credentials&) override { return id == "client"; }
    void afterCredentials() override { ++used; }
    bool storeKeyContainer(const void*, std::size_t) override { return false; }
    bool acceptServerCert(const std::string&, const std::string&, const std::vector<std::string>&,
                          bool) override {
        return false;
    }
    int used = 0;
};

TEST(Offline, PlaysItsScripts) {
    const Story stages = {"InitialConnecting", "SearchingServer",    "Authenticating",
                          "VerifyingServer",   "ConfiguringNetwork", "connected as 192.168.0.1"};
    // The number of stages is how much of the story above is expected before the end. With local
    // port 2, three stages come and then "failed: LoginFail".
    const struct {
        const char* client;
        int localPort, serverPort;
        std::size_t stages;
        const char* end;
    } cases[] = {
        {"client", 1, 0, 1, "failed: ServerNotResponding"},
        {"another", 0, 0, 3, "failed: LoginFail"},
        {"client", 2, 0, 3, "failed: LoginFail"},
        {"client", 0, 1, 6, "failed: DisconnectedByServer"},
        {"client", 0, 0, 6, "disconnected"},
    };
    for (const auto& [name, localPort, serverPort, reached, end] : cases) {
        Store store;
        Monitor monitor;
        ClientImplFake client(store, monitor, &monitor, 1ms);
        // This disconnects from inside a report, so the client must bear a call from its own
        // callback.
        monitor.react = [&](const std::string& event) {
            if (event.starts_with("packet")) client.disconnect();
        };
        Settings settings;
        settings.clientId = name;
        settings.params.localPort = localPort;
        settings.params.serverPort = serverPort;
        client.connect(settings);

        Story expected(stages.begin(), stages.begin() + static_cast<int>(reached));
        // The suffix s makes this a comparison of texts; two plain literals would be compared by
        // address. The packet is the three bytes 1, 2 and 3.
        if (end == "disconnected"s) expected.push_back("packet \1\2\3");
        expected.push_back(end);
        EXPECT_EQ(monitor.story(end), expected);
        // Credentials are reported as used once when all six stages were reached, otherwise not at
        // all.
        EXPECT_EQ(store.used, reached == 6);
        client.disconnect();
    }
}

TEST(Offline, HasEndedWhenDisconnectReturns) {
    Store store;
    Monitor monitor;
    ClientImplFake client(store, monitor, nullptr);
    Settings settings;
    settings.clientId = "client";
    client.connect(settings);
    const auto start = std::chrono::steady_clock::now();
    client.disconnect();
    // The time limit below covers this look at the story as well as disconnect() itself.
    EXPECT_EQ(monitor.story("disconnected").back(), "disconnected");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
}

TEST(Client, FailsWithoutItsKeys) {
    // The key file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The block runs in a child process, so neither the variable nor the exit touches the other
    // tests. A story that differs makes the exit code 1, and the pattern is sought in what the
    // child wrote to stderr.
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/missing/keys.conf", 1);
            Store store;
            Monitor monitor;
            Client client(false, store, monitor);
            client.connect({}, "client", "", "", "", 0, 0, 0);
            const auto story = monitor.story("disconnected");
            std::exit(story != Story{"failed: InternalFatalError", "disconnected"});
        },
        testing::ExitedWithCode(0), "/missing/keys.conf: no such key file");
}

TEST(Offline, AnswersUntilTheLastReport) {
    Store store;
    Monitor monitor;
    Client client(true, store, monitor);
    // Each report asks the client for its status, also one that comes while the client is being
    // destroyed.
    monitor.react = [&](const std::string&) { EXPECT_EQ(client.getStatus(), Status::StatusIdle); };
    ConnectionParams params;
    params.localPort = 1;
    client.connect(params, "client", "", "", "", 0, 0, 0);
    // It goes before its connection ends.
}

}  // namespace
