#include "core/socket/unixsocket.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <future>
#include <numeric>
#include <thread>

#include "common/keyfile.h"
#include "core/socket/unlingering.h"

namespace fs = std::filesystem;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr uid_t nobody = 65534;

using Bytes = std::vector<unsigned char>;

Bytes pattern(std::size_t size) {
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), 1);
    return bytes;
}

struct Filled : Container {
    explicit Filled(const Bytes& bytes) {
        Init(bytes.data(), static_cast<unsigned int>(bytes.size()));
    }
};

/// Runs the body as another user, in a process of its own. Answers what the body answers.
int asNobody(auto body) {
    const auto run = [&]() noexcept { return setuid(nobody) ? 99 : body(); };
    const pid_t child = fork();
    if (child == 0) _exit(run());
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status);
}

TEST(Container, MasksWithTheChannelKeyAndForgets) {
    const auto key = kvr::keyfile::bytes<64>("channel_key");
    Filled data(Bytes(100));
    data.mask();
    EXPECT_EQ(data.buffer[0], key[0]);
    EXPECT_EQ(data.buffer[99], key[35]);
    data.mask();
    EXPECT_THAT(data.buffer, Each(0));

    data.Destroy();
    EXPECT_EQ(data.buffer.size(), 100u);
    EXPECT_THAT(data.buffer, testing::Not(Each(0)));
    data.Init(3);
    EXPECT_THAT(data.buffer, ElementsAre(0, 0, 0));
    data.Init(nullptr, 5);
    EXPECT_EQ(static_cast<void*>(data), nullptr);
}

class UnixSocketTest : public testing::Test {
protected:
    UnixSocketTest() {
        receiver.setTimeout(5000);
        sender.setTimeout(5000);
    }
    const std::string fixedPath =
        fs::path(testing::TempDir()) / ("kvr-socket-test-" + std::to_string(getpid()));
    UnixSocket receiver{""}, sender{""};
};

TEST_F(UnixSocketTest, CarriesDataOfEverySize) {
    for (const std::size_t size : {1, 64, 32768, 32769, 1000000}) {
        const Bytes bytes = pattern(size);
        Filled sent(bytes);
        auto sending = std::async([&] { return sender.sendTo(sent, receiver.path()); });
        Container received;
        received.Init(static_cast<unsigned int>(size));
        std::string from;
        EXPECT_EQ(receiver.receiveFrom(received, from), static_cast<int>(size));
        EXPECT_EQ(from, sender.path());
        EXPECT_TRUE(received.buffer == bytes) << size;
        EXPECT_EQ(sending.get(), static_cast<int>(size));
        sent.mask();
        EXPECT_TRUE(sent.buffer == bytes) << "sending leaves the masked bytes";
    }
}

TEST_F(UnixSocketTest, CarriesTextsAndValues) {
    std::string text = "old";
    int value = 0;
    EXPECT_EQ(sender.sendStringTo("hello", receiver.path()), 5);
    EXPECT_EQ(receiver.receiveString(text), 5);
    EXPECT_EQ(text, "hello");
    EXPECT_EQ(sender.sendStringTo("", receiver.path()), -1);
    EXPECT_EQ(receiver.receiveString(text), 0);
    EXPECT_EQ(text, "");

    Filled number({0x86, 0, 0, 0});
    sender.sendTo(number, receiver.path());
    EXPECT_TRUE(receiver.receiveValue(value));
    EXPECT_EQ(value, 134);

    Filled huge({0xff, 0xff, 0xff, 0xff});
    sender.sendTo(huge, receiver.path());
    EXPECT_EQ(receiver.receiveString(text), -1) << "an announced length is not believed";
}

TEST_F(UnixSocketTest, GivesSingleDatagramsAsTheyCame) {
    Filled first(pattern(10)), second(pattern(3));
    sender.sendTo(first, receiver.path());
    sender.sendTo(second, receiver.path());
    Container data;
    std::string from;
    EXPECT_EQ(receiver.receiveDatagram(data, from), 10);
    data.mask();
    EXPECT_EQ(data.buffer, pattern(10));
    EXPECT_EQ(from, sender.path());
    EXPECT_EQ(receiver.receiveDatagram(data, from), 3);
}

TEST_F(UnixSocketTest, TellsWhoSentADatagram) {
    if (geteuid() != 0) GTEST_SKIP() << "needs root to become somebody else";
    Filled data(pattern(3));
    EXPECT_EQ(asNobody([&] { return sender.sendTo(data, receiver.path()); }), 3);
    std::string from;
    uid_t user = 0;
    EXPECT_EQ(receiver.receiveDatagram(data, from, &user), 3);
    EXPECT_EQ(user, nobody);
}

TEST_F(UnixSocketTest, RefusesWhatCannotBeSent) {
    Filled data(pattern(3)), empty({});
    EXPECT_EQ(sender.sendTo(data, ""), -1);
    EXPECT_EQ(sender.sendTo(data, std::string(108, 'x')), -1);
    EXPECT_EQ(sender.sendTo(empty, receiver.path()), 0);
    EXPECT_EQ(data.buffer, pattern(3));
    EXPECT_EQ(sender.sendTo(data, fixedPath), 0);
    EXPECT_THROW(UnixSocket("/tmp/" + std::string(103, 'x')), std::runtime_error);
    EXPECT_THROW(UnixSocket("/nowhere/socket"), std::runtime_error);
}

TEST_F(UnixSocketTest, RemovesItsPathOnlyWhileItIsItsOwn) {
    std::ofstream(fixedPath) << "left by somebody";
    auto first = std::make_unique<UnixSocket>(fixedPath);
    EXPECT_TRUE(fs::is_socket(fixedPath));
    EXPECT_EQ(fs::status(fixedPath).permissions(), fs::perms(0666));
    auto second = std::make_unique<UnixSocket>(fixedPath);
    first.reset();
    EXPECT_TRUE(fs::is_socket(fixedPath));
    second.reset();
    EXPECT_FALSE(fs::exists(fixedPath));
}

TEST_F(UnixSocketTest, GetsItsPathWhateverOthersDoThere) {
    if (geteuid() != 0) GTEST_SKIP() << "needs root to become somebody else";
    fs::create_directories(fixedPath + "/full");
    EXPECT_NO_THROW(UnixSocket{fixedPath});
    std::string aside;
    for (const auto& entry : fs::directory_iterator(fs::path(fixedPath).parent_path()))
        if (entry.path().string().starts_with(fixedPath)) aside = entry.path();
    EXPECT_TRUE(fs::exists(aside + "/full"));
    fs::remove_all(aside);

    const pid_t other = fork();
    if (other == 0) {
        if (setuid(nobody)) _exit(1);
        sockaddr_un address{AF_UNIX, {}};
        fixedPath.copy(address.sun_path, sizeof address.sun_path - 1);
        for (;;) {
            const int file = socket(AF_UNIX, SOCK_DGRAM, 0);
            while (bind(file, reinterpret_cast<sockaddr*>(&address), sizeof address)) continue;
            close(file);
        }
    }
    for (int i = 0; i < 1000; ++i) EXPECT_NO_THROW(UnixSocket{fixedPath});
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    fs::remove(fixedPath);
}

TEST_F(UnixSocketTest, GetsItsPathFromUnderAFileSystem) {
    const std::string folder = fixedPath + "-folder", file = fixedPath + "-file";
    fs::create_directory(folder);
    std::ofstream(file) << "somebody's";
    const pid_t process = fork();  // nobody else sees what it mounts
    if (process == 0) {
        if (unshare(CLONE_NEWNS) || mount("", "/", "", MS_REC | MS_PRIVATE, nullptr)) _exit(2);
        if (mount("", folder.c_str(), "tmpfs", 0, nullptr) ||
            mount("", folder.c_str(), "tmpfs", 0, nullptr) ||
            mount("/etc/passwd", file.c_str(), "", MS_BIND, nullptr))
            _exit(3);
        try {
            const UnixSocket onFolder(folder), onFile(file);
        } catch (const std::exception&) {
            _exit(1);
        }
        _exit(0);
    }
    int status = 0;
    waitpid(process, &status, 0);
    for (const auto& entry : fs::directory_iterator(testing::TempDir()))
        if (entry.path().string().starts_with(fixedPath)) fs::remove_all(entry);
    if (WEXITSTATUS(status) == 2) GTEST_SKIP() << "needs the right to mount";
    EXPECT_EQ(status, 0);
}

TEST_F(UnixSocketTest, WaitsNoLongerThanAskedFor) {
    using namespace std::chrono;
    const auto start = steady_clock::now();
    receiver.setTimeout(30);
    int value = 7;
    EXPECT_EQ(receiver.waitForData(0, 30000), 0);
    EXPECT_FALSE(receiver.receiveValue(value));
    EXPECT_EQ(value, 7);
    Filled data(pattern(3));
    EXPECT_EQ(sender.sendTo(data, receiver.path()), 3);
    EXPECT_EQ(receiver.waitForData(5, 0), 1);
    EXPECT_LT(steady_clock::now() - start, 2s);
}

TEST_F(UnixSocketTest, ShutdownEndsAWaitInProgress) {
    for (const bool trusting : {false, true}) {
        UnixSocket socket("", trusting ? UnixSocket::Peers::Service : UnixSocket::Peers::All);
        socket.setTimeout(60000);
        auto receiving = std::async([&] {
            Container data;
            data.Init(8);
            return socket.receive(data);
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        socket.shutdown();
        EXPECT_LE(receiving.get(), 0);
        EXPECT_EQ(socket.waitForData(60, 0), 1);
    }
}

TEST_F(UnixSocketTest, TrustsOnlyTheServiceWhenAskedTo) {
    if (geteuid() != 0) GTEST_SKIP() << "needs root to become somebody else";
    UnixSocket client("", UnixSocket::Peers::Service);
    client.setTimeout(5000);
    const auto send = [&](Bytes bytes) {
        Filled data(bytes);
        return UnixSocket("").sendTo(data, client.path());
    };
    EXPECT_EQ(asNobody([&] { return send({1, 2}); }), 0);
    fs::permissions(client.path(), fs::perms(0666));
    EXPECT_EQ(asNobody([&] { return send({1, 2}); }), 2);
    EXPECT_EQ(send({3, 4}), 2);
    Container data;
    data.Init(2);
    EXPECT_EQ(client.receive(data), 2);
    EXPECT_THAT(data.buffer, ElementsAre(3, 4));

    // Somebody has bound the service's path while it was down.
    const std::string& trap = fixedPath;
    ASSERT_EQ(lchown(receiver.path().c_str(), nobody, nobody), 0);
    Filled secret(pattern(3));
    EXPECT_EQ(client.sendTo(secret, receiver.path()), 0);
    fs::create_symlink(receiver.path(), trap);
    EXPECT_EQ(client.sendTo(secret, trap), 0);
    fs::remove(trap);
    ASSERT_EQ(lchown(receiver.path().c_str(), 0, 0), 0);
    EXPECT_EQ(client.sendTo(secret, receiver.path()), 3);
    EXPECT_EQ(asNobody([&] {
                  Filled data(pattern(3));
                  return UnixSocket("", UnixSocket::Peers::Service).sendTo(data, receiver.path());
              }),
              3);
}

TEST_F(UnixSocketTest, OthersNeverHaveTheFileOfAClient) {
    const std::string folder = fixedPath;
    fs::create_directory(folder);
    const int watch = inotify_init1(IN_NONBLOCK);
    ASSERT_GE(inotify_add_watch(watch, folder.c_str(), IN_ATTRIB), 0);
    {
        const UnixSocket client(folder + "/client", UnixSocket::Peers::Service);
        EXPECT_EQ(fs::status(client.path()).permissions(), fs::perms(0600));
        char events[4096];
        EXPECT_EQ(read(watch, events, sizeof events), -1) << "its mode has changed";
    }
    close(watch);
    fs::remove(folder);
}

/// A connection whose peer doesn't read: closing it takes ten seconds.
int lingeringConnection() {
    static const int peer = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    socklen_t length = sizeof address;
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    listen(peer, 10);
    getsockname(peer, generic, &length);
    const int file = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    EXPECT_EQ(connect(file, generic, length), 0);
    const std::string data(1 << 20, 'x');
    while (send(file, data.data(), data.size(), MSG_DONTWAIT) > 0) continue;
    const linger time{1, 10};
    EXPECT_EQ(setsockopt(file, SOL_SOCKET, SO_LINGER, &time, sizeof time), 0);
    return file;
}

/// Sends a file along with a datagram, which then has the only descriptor.
bool giveAway(int file, const std::string& path) {
    sockaddr_un address{AF_UNIX, {}};
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    char byte = 'x';
    iovec content{&byte, 1};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof file)] = {};
    msghdr message{&address, sizeof address, &content, 1, control, sizeof control, 0};
    *CMSG_FIRSTHDR(&message) = {CMSG_LEN(sizeof file), SOL_SOCKET, SCM_RIGHTS};
    std::memcpy(CMSG_DATA(CMSG_FIRSTHDR(&message)), &file, sizeof file);
    const int sender = socket(AF_UNIX, SOCK_DGRAM, 0);
    const bool sent = sendmsg(sender, &message, 0) == 1;
    close(sender);
    const Unlingering now;
    close(file);
    return sent;
}

TEST_F(UnixSocketTest, NobodysFilesHoldItUp) {
    const auto start = std::chrono::steady_clock::now();
    auto unread = std::make_unique<UnixSocket>("");
    giveAway(lingeringConnection(), unread->path());
    unread.reset();
    if (giveAway(lingeringConnection(), receiver.path())) {  // before Linux 6.16
        Container data;
        std::string from;
        EXPECT_EQ(receiver.receiveDatagram(data, from), 1);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
}

TEST(Unlingering, EndsAnyWaitOfItsThread) {
    const int connection = lingeringConnection();
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &before);  // as some threads do
    const auto start = std::chrono::steady_clock::now();
    {
        const Unlingering now;
        close(connection);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    pthread_sigmask(SIG_SETMASK, &before, &all);
    EXPECT_TRUE(sigismember(&all, SIGURG)) << "blocked again";
}

}  // namespace
