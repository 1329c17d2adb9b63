/*
 * Runs a smart card daemon whose reader is a TCP port, and plays the card at the other end. The
 * constructor gives the daemon a socket folder and a reader configuration, connects, and starts a
 * thread; it returns once the daemon has powered the card. From then on serve() reads one message
 * after another and lets `commands` answer those that are card commands. The destructor ends the
 * connection first, which ends the thread.
 */
#include "testbed/machine/card.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/mount.h>
#include <sys/socket.h>

#include <fstream>

#include "testbed/gateway/program.h"

namespace testbed {
namespace {

constexpr std::uint16_t port = 35963;
constexpr const char* sockets = "/run/pcscd";  // of the daemon that programs ask for cards

/// Tells what kind of card it is: "Rutoken ECP" stands in it.
const CardCommands::Bytes answerToReset = {0x3B, 0x8B, 0x01, 0x52, 0x75, 0x74, 0x6F, 0x6B,
                                           0x65, 0x6E, 0x20, 0x45, 0x43, 0x50, 0xA0};

/// Asks the daemon for its reader until that is there.
int connectToReader() {
    const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    // The daemon needs time until it listens: 500 tries with pauses of 10 ms make about five
    // seconds. Each try takes a new socket, since one whose connect failed is not reusable
    // portably.
    for (int tries = 0; tries < 500; ++tries) {
        const int reader = checked(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), "socket");
        if (connect(reader, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
            return reader;
        close(reader);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    throw std::runtime_error("no card reader");
}

}  // namespace

Card::Card() {
    std::filesystem::create_directories(sockets);
    // An empty file system covers the folder, so the daemon's sockets do not mix with those
    // already there.
    checked(mount("tmpfs", sockets, "tmpfs", 0, "mode=0755"), sockets);
    std::ofstream("/etc/reader.conf.d/vpcd")
        << "FRIENDLYNAME \"Rutoken ECP\"\n"
           "DEVICENAME /dev/null\n"
           "LIBPATH /usr/lib/pcsc/drivers/serial/libifdvpcd.so\n"
           "CHANNELID "
        << port << '\n';
    daemon_.emplace("/usr/sbin/pcscd", std::vector<std::string>{"--foreground"});
    reader_ = connectToReader();
    thread_ = std::thread([this] { serve(); });
    powered_.wait(false);
}

Card::~Card() {
    // This wakes the thread from recv. Closing waits until the thread is done, or it could read
    // from a descriptor number that has been given away again.
    shutdown(reader_, SHUT_RDWR);
    thread_.join();
    close(reader_);
    // The daemon still exists here, as members are destroyed after this body; hence the mount is
    // detached even while in use.
    umount2(sockets, MNT_DETACH);
}

void Card::serve() {
    enum : std::uint8_t { powerOff, powerOn, reset, tellKind = 4 };
    while (const auto message = receive()) {
        // A single byte is an order to the reader and anything else a card command. Only tellKind
        // gets an answer among the orders.
        if (message->size() != 1) {
            send(commands.answer(*message));
        } else if (message->front() == tellKind) {
            send(answerToReset);
        } else {
            // The reset comes before the notification, so what the creator of the card sets in
            // `commands` afterwards is not undone by this first power-on.
            commands.reset();
            powered_ = message->front() != powerOff;
            powered_.notify_all();
        }
    }
}

/// Nothing once the reader is gone.
std::optional<CardCommands::Bytes> Card::receive() const {
    // The reader sends size and message apart, and waits in between until the size has arrived.
    const int now = 1;
    // Linux does not keep this option for good, so it is set anew for each message.
    setsockopt(reader_, IPPROTO_TCP, TCP_QUICKACK, &now, sizeof now);
    std::uint8_t size[2];
    if (recv(reader_, size, sizeof size, MSG_WAITALL) != sizeof size) return {};
    // Most significant byte first: 01 05 announces 261 bytes.
    CardCommands::Bytes message(size[0] << 8 | size[1]);
    const ssize_t count = recv(reader_, message.data(), message.size(), MSG_WAITALL);
    if (count != static_cast<ssize_t>(message.size())) return {};
    return message;
}

void Card::send(const CardCommands::Bytes& message) const {
    // Size and message leave in one call, so the other side need not wait between them. If it is
    // gone, MSG_NOSIGNAL prevents SIGPIPE, and the next receive() ends the loop.
    CardCommands::Bytes packet = {static_cast<std::uint8_t>(message.size() >> 8),
                                  static_cast<std::uint8_t>(message.size())};
    packet.insert(packet.end(), message.begin(), message.end());
    ::send(reader_, packet.data(), packet.size(), MSG_NOSIGNAL);
}

}  // namespace testbed
