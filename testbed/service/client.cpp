#include "testbed/service/client.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <span>

namespace service {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t largestDatagram = 32 * 1024;
constexpr std::size_t longestQueue = 1000, largestQueue = 32 << 20;  // datagrams, bytes

/// The file of a socket that belongs to the user; -1: it is not there.
int openSocketFile(const std::string& path, uid_t user) {
    const int file = open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    struct stat status;
    if (file < 0 ||
        (fstat(file, &status) == 0 && S_ISSOCK(status.st_mode) && status.st_uid == user))
        return file;
    close(file);
    return -1;
}

/// A socket connected to the very one behind the file: the user could put somebody else's at the
/// path later.
int connectTo(int file) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    ("/proc/self/fd/" + std::to_string(file)).copy(address.sun_path, sizeof address.sun_path - 1);
    const int own = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (connect(own, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return own;
    close(own);
    return -1;
}

Container masked(const void* bytes, std::size_t size) {
    Container part;
    part.Init(static_cast<const unsigned char*>(bytes), static_cast<unsigned int>(size));
    part.mask();
    return part;
}

}  // namespace

Client::Client(const std::string& path, uid_t user, std::chrono::milliseconds patience)
    : user_(user),
      patience_(patience),
      file_(openSocketFile(path, user)),
      socket_(connectTo(file_)),
      gone_(socket_ < 0),
      thread_([this](const std::stop_token& stop) { deliver(stop); }) {}

Client::~Client() {
    thread_.request_stop();
    thread_.join();
    for (const int descriptor : {socket_, file_})
        if (descriptor >= 0) close(descriptor);
}

bool Client::isAt(const std::string& path) const {
    struct stat there, own;
    return lstat(path.c_str(), &there) == 0 && fstat(file_, &own) == 0 &&
           there.st_dev == own.st_dev && there.st_ino == own.st_ino;
}

void Client::tell(Tell type, std::string_view content) {
    const std::uint32_t header[] = {static_cast<std::uint32_t>(type),
                                    static_cast<std::uint32_t>(content.size())};
    const std::lock_guard lock(mutex_);
    if (queue_.size() > longestQueue || queued_ + content.size() > largestQueue) gone_ = true;
    if (gone_) return;
    queue_.push_back(masked(header, sizeof header));
    if (!content.empty()) queue_.push_back(masked(content.data(), content.size()));
    queued_ += sizeof header + content.size();
    filled_.notify_one();
}

void Client::deliver(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    while (!gone_) {
        if (queue_.empty()) {
            if (stop.stop_requested()) return;
            if (!filled_.wait_for(lock, stop, patience_, [this] { return !queue_.empty(); }) &&
                awaited_ > 0) {
                lock.unlock();
                tell(Tell::Alive);
                lock.lock();
            }
            continue;
        }
        const Container part = queue_.front();
        queue_.pop_front();
        queued_ -= part.buffer.size();
        lock.unlock();
        if (!send(part, stop)) gone_ = true;
        lock.lock();
    }
    queue_.clear();
}

/// When he does not read, nothing but a stop ends the wait, and that at once: whoever lets him go
/// serves others, too.
bool Client::send(const Container& datagram, const std::stop_token& stop) {
    std::span<const unsigned char> rest(datagram.buffer);
    while (!rest.empty()) {
        const std::size_t size = std::min(rest.size(), largestDatagram);
        if (::send(socket_, rest.data(), size, MSG_DONTWAIT) >= 0) {
            rest = rest.subspan(size);
        } else if (errno == EAGAIN && !stop.stop_requested()) {
            std::unique_lock lock(mutex_);
            filled_.wait_for(lock, stop, 5ms, [] { return false; });
        } else if (errno != EINTR) {
            return false;
        }
    }
    return true;
}

void Request::finish(int result) {
    const Busy asker = std::move(asker_);
    if (!asker.client()) return;
    asker.client()->tell(Tell::Final, {reinterpret_cast<const char*>(&result), sizeof result});
}

}  // namespace service
