#include "core/socket/unixsocket.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <thread>

#include "core/log/log.h"
#include "core/socket/unlingering.h"

namespace {

// A datagram has to fit into the send buffer, beside those that the peer has not read yet.
constexpr std::size_t largestDatagram = 32 * 1024;

constexpr int passRights = 83;  // SO_PASSRIGHTS, which Debian 12's headers lack

bool setPath(sockaddr_un& address, const std::string& path) {
    address = {};
    address.sun_family = AF_UNIX;
    if (path.empty() || path.size() >= sizeof address.sun_path) return false;
    path.copy(address.sun_path, path.size());
    return true;
}

const sockaddr* generic(const sockaddr_un& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

std::string freshPath() {
    char path[] = "/tmp/kvr_XXXXXX";
    const int file = mkstemp(path);
    if (file >= 0) close(file);
    return path;
}

/// Makes room for a socket. False: there is something that this process cannot take away.
bool clear(const std::string& path) {
    if (unlink(path.c_str()) == 0 || errno == ENOENT) return true;
    if ((errno != EISDIR && errno != EBUSY) || geteuid() != 0) return false;
    // Somebody may have mounted a file system there, and it need not answer.
    while (umount2(path.c_str(), MNT_DETACH | UMOUNT_NOFOLLOW) == 0) continue;
    // Somebody's folder, perhaps with something in it, goes to a name beside its own.
    std::string aside = path + ".XXXXXX";
    if (mkdtemp(aside.data()) && std::rename(path.c_str(), aside.c_str()) != 0)
        rmdir(aside.c_str());
    return true;
}

bool trusted(uid_t user) {
    return user == 0 || user == geteuid();
}

}  // namespace

UnixSocket::UnixSocket(const std::string& path, Peers peers)
    : trustedOnly_(peers == Peers::Service) {
    fd_ = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (fd_ < 0) throw std::runtime_error("failed to create socket");
    const int on = 1;  // from the first datagram on, the system tells who sent it
    setsockopt(fd_, SOL_SOCKET, SO_PASSCRED, &on, sizeof on);
    // No open files come along: closing somebody's may take for ever. Before Linux 6.16 they do,
    // and Unlingering ends those waits that a signal can end.
    const int off = 0;
    setsockopt(fd_, SOL_SOCKET, passRights, &off, sizeof off);
    fchmod(fd_, 0600);  // passes to its file: nobody has a moment to fill a client's queue
    sockaddr_un address;
    // Folders such as /tmp are everybody's: somebody may be quicker, and that over and over.
    for (int tries = 0;; ++tries) {
        path_ = path.empty() ? freshPath() : path;
        const bool possible = setPath(address, path_) && clear(path_);
        if (possible && bind(fd_, generic(address), sizeof address) == 0) break;
        if (possible && errno == EADDRINUSE && tries < 100'000) continue;
        close(fd_);
        throw std::runtime_error("Failed to bind socket to " + path_);
    }
    if (!trustedOnly_) chmod(path_.c_str(), 0666);
    struct stat file;
    if (stat(path_.c_str(), &file) == 0) {
        device_ = file.st_dev;
        inode_ = file.st_ino;
    }
}

UnixSocket::~UnixSocket() {
    ::shutdown(fd_, SHUT_RDWR);
    if (ownsPath()) unlink(path_.c_str());
    const Unlingering files;  // of those who wrote last
    close(fd_);               // last: until here no other file can get the same inode
}

bool UnixSocket::ownsPath() const {
    struct stat file;
    return lstat(path_.c_str(), &file) == 0 && file.st_dev == device_ && file.st_ino == inode_;
}

void UnixSocket::setTimeout(unsigned int milliseconds) {
    timeout_ = std::chrono::milliseconds(milliseconds);
    const timeval time{milliseconds / 1000, milliseconds % 1000 * 1000};
    setsockopt(fd_, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
}

void UnixSocket::shutdown() {
    ended_ = true;
    ::shutdown(fd_, SHUT_RD);
}

int UnixSocket::sendTo(Container& data, const std::string& path, const Patience& goesOn) const {
    sockaddr_un address;
    if (!setPath(address, path)) return -1;
    if (data.buffer.empty()) return 0;
    data.mask();
    if (!trustedOnly_) return sendChunks(data, path, goesOn);

    // Sending through the descriptor reaches the very socket whose owner was checked.
    const int peer = open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    if (peer < 0) return 0;
    struct stat file;
    const bool safe = fstat(peer, &file) == 0 && S_ISSOCK(file.st_mode) && trusted(file.st_uid);
    const int sent = safe ? sendChunks(data, "/proc/self/fd/" + std::to_string(peer), goesOn) : 0;
    close(peer);
    return sent;
}

/// A peer may be there and not read. Nothing could end the system's own wait for it.
int UnixSocket::sendChunks(const Container& data, const std::string& path,
                           const Patience& goesOn) const {
    using Clock = std::chrono::steady_clock;
    sockaddr_un address;
    setPath(address, path);
    std::span<const unsigned char> rest(data.buffer);
    auto start = Clock::now();
    while (!rest.empty() && !ended_) {
        const std::size_t size = std::min(rest.size(), largestDatagram);
        if (sendto(fd_, rest.data(), size, MSG_DONTWAIT, generic(address), sizeof address) >= 0) {
            rest = rest.subspan(size);
            start = Clock::now();
            continue;
        }
        const int error = errno;
        if (error == EINTR) continue;
        if (error != EAGAIN) break;
        if (timeout_.count() && Clock::now() - start >= timeout_) {
            kvr::log::error("%s:%d") % std::strerror(error) % error;
            break;
        }
        if (goesOn && !goesOn()) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return static_cast<int>(data.buffer.size() - rest.size());
}

/// Waits for a datagram that may be heard, and drops others. Answers its size and leaves it in the
/// queue; 0 after shutdown() too.
ssize_t UnixSocket::awaitDatagram(uid_t* user) const {
    for (;;) {
        alignas(cmsghdr) unsigned char control[CMSG_SPACE(sizeof(ucred))];
        msghdr message{};
        if (trustedOnly_ || user) {  // without need, a sender could hand over descriptors
            message.msg_control = control;
            message.msg_controllen = sizeof control;
        }
        const ssize_t size = recvmsg(fd_, &message, MSG_PEEK | MSG_TRUNC);
        if (size < 0 && errno == EINTR) continue;
        if (size < 0 || !message.msg_control) return size;

        const cmsghdr* const credentials = CMSG_FIRSTHDR(&message);
        if (!credentials && size == 0) return 0;  // every datagram has some
        ucred sender{0, static_cast<uid_t>(-1), 0};
        if (credentials) std::memcpy(&sender, CMSG_DATA(credentials), sizeof sender);
        if (user) *user = sender.uid;
        if (!trustedOnly_ || trusted(sender.uid)) return size;
        std::string from;
        takeDatagram({}, from);
    }
}

/// Takes the datagram that was awaited. What exceeds the space is lost.
ssize_t UnixSocket::takeDatagram(std::span<unsigned char> space, std::string& from) const {
    sockaddr_un address{};
    socklen_t length = sizeof address;
    const Unlingering files;
    const ssize_t size = recvfrom(fd_, space.data(), space.size(), MSG_DONTWAIT,
                                  reinterpret_cast<sockaddr*>(&address), &length);
    from.assign(address.sun_path, strnlen(address.sun_path, sizeof address.sun_path));
    return size;
}

int UnixSocket::receiveFrom(Container& data, std::string& from) const {
    std::span<unsigned char> rest(data.buffer);
    while (!rest.empty()) {
        ssize_t size = awaitDatagram();
        if (size >= 0) size = takeDatagram(rest, from);
        if (size <= 0) return static_cast<int>(size);
        rest = rest.subspan(static_cast<std::size_t>(size));
    }
    data.mask();
    return static_cast<int>(data.buffer.size());
}

int UnixSocket::receive(Container& data) const {
    std::string from;
    return receiveFrom(data, from);
}

int UnixSocket::receiveDatagram(Container& data, std::string& from, uid_t* user) const {
    const ssize_t size = awaitDatagram(user);
    if (size < 0) return -1;
    data.Init(static_cast<unsigned int>(size));
    return static_cast<int>(takeDatagram(data.buffer, from));
}

int UnixSocket::waitForData(unsigned int seconds, unsigned int microseconds) const {
    pollfd wait{fd_, POLLIN, 0};
    const timespec time{seconds, static_cast<long>(microseconds) * 1000};
    const int ready = ppoll(&wait, 1, &time, nullptr);
    return ready < 0 ? -errno : ready;
}

int UnixSocket::sendStringTo(const std::string& text, const std::string& path) const {
    const auto length = static_cast<std::uint32_t>(text.size());
    Container data;
    data.Init(reinterpret_cast<const unsigned char*>(&length), sizeof length);
    if (sendTo(data, path) != sizeof length) return -1;
    data.Init(reinterpret_cast<const unsigned char*>(text.data()), length);
    const int sent = sendTo(data, path);
    return sent > 0 && static_cast<std::uint32_t>(sent) == length ? sent : -1;
}

int UnixSocket::receiveString(std::string& text) const {
    std::uint32_t length;
    if (!receiveValue(length) || length > longestString) return -1;
    Container data;
    data.Init(length);
    if (receive(data) != static_cast<int>(length)) return -1;
    text.assign(data.buffer.begin(), data.buffer.end());
    return static_cast<int>(length);
}
