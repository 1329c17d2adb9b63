#include "core/log/targets.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <syslog.h>
#include <unistd.h>

#include <cerrno>
#include <thread>
#include <tuple>

#include "core/users/rights.h"

namespace kvr::log::targets {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

void System::write(int priorityAndFacility, const std::string& text, const std::string&) {
    syslog(priorityAndFacility, "%s", text.c_str());
}

namespace {
constexpr std::chrono::milliseconds patience = 200ms;
}

Daemon::Daemon(std::string service, std::chrono::milliseconds pause)
    : service_(std::move(service)), pause_(pause) {
    openSocket();
}

void Daemon::openSocket() {
    socket_ = std::make_unique<UnixSocket>("", UnixSocket::Peers::Service);
    socket_->setTimeout(patience.count());
}

void Daemon::write(int priorityAndFacility, const std::string& text, const std::string& header) {
    const auto start = steady_clock::now();
    if (text.empty() || start < silentUntil_) return;
    try {
        if (send(priorityAndFacility, text, header)) return;
    } catch (const std::exception&) {
        return;  // no socket or no channel key: the other targets still get the record
    }
    const auto end = steady_clock::now();
    if (end - start > patience / 2) silentUntil_ = end + pause_;  // a time-out, not a refusal
}

bool Daemon::send(int priorityAndFacility, const std::string& text, const std::string& header) {
    if (!socket_) openSocket();
    Container code;
    code.Init(reinterpret_cast<const unsigned char*>(&priorityAndFacility),
              sizeof priorityAndFacility);
    if (socket_->sendTo(code, service_) != sizeof priorityAndFacility) return false;
    if (socket_->sendStringTo(text, service_) > 0 && socket_->sendStringTo(header, service_) > 0)
        return true;
    // The service takes whatever comes next from this address for the rest of the record.
    socket_.reset();
    return false;
}

namespace {

constexpr mode_t fileMode = 0644;
constexpr off_t longest = 64 << 20;  // anybody may log, and the disk is everybody's

/// Whoever may read the log can lock it, for ever: that must not stop those who write. A line in
/// one piece stays one without the lock, too.
bool lock(int file, std::chrono::milliseconds patience) {
    const auto end = steady_clock::now() + patience;
    while (flock(file, LOCK_EX | LOCK_NB)) {
        if (errno != EWOULDBLOCK && errno != EINTR) return false;
        if (steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

}  // namespace

File::File(const std::string& path, std::optional<safefile::Owner> owner)
    : path_(path), owner_(owner) {
    const int file = safefile::openFile(path_, O_RDONLY | O_NONBLOCK, 0, owner_);
    if (file < 0) return;
    fchmod(file, fileMode);
    close(file);
}

void File::write(int, const std::string& text, const std::string& header) {
    const OwnRights rights;  // whatever the line is about
    const std::string line = header + text + '\n';
    const int file = safefile::openFile(path_, O_WRONLY | O_APPEND | O_CREAT, fileMode, owner_);
    if (file < 0) return;
    const bool locked = lock(file, occupied_ ? 0ms : patience);
    occupied_ = !locked;  // whoever does not let go is waited for once
    const off_t end = lseek(file, 0, SEEK_END);
    const bool whole = ::write(file, line.data(), line.size()) == static_cast<ssize_t>(line.size());
    // On a full disk, half a line would run into the next one. Without the lock, somebody else's
    // line may stand behind it.
    if (!whole && locked) std::ignore = ftruncate(file, end);
    // Without the lock, several could do that at once: only when nobody seems to get it any more.
    if (end > (locked ? longest : 2 * longest)) startAnew(file);
    close(file);  // and unlocks it
}

void File::startAnew(int file) {
    struct stat old, named;
    // Whoever waited for the lock still has the old file, and must not move the new one over it. A
    // link stays: its target belongs somewhere else.
    if (fstat(file, &old) || lstat(path_.c_str(), &named) || named.st_dev != old.st_dev ||
        named.st_ino != old.st_ino || !safefile::renameEntry(path_, path_ + ".1", owner_))
        return;
    // With the rights of the old one. Only a file that wasn't there may be given away.
    const mode_t mode = old.st_mode & 07777;
    const int next = safefile::openFile(path_, O_WRONLY | O_CREAT | O_EXCL, mode,
                                        owner_.value_or(safefile::Owner{old.st_uid}));
    if (next < 0) return;
    std::ignore = fchown(next, old.st_uid, old.st_gid);
    std::ignore = fchmod(next, mode);
    close(next);
}

}  // namespace kvr::log::targets
