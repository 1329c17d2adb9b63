#include "core/log/targets.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <syslog.h>
#include <unistd.h>

#include <cerrno>
#include <tuple>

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
    socket_ = std::make_unique<UnixSocket>("");
    socket_->setTimeout(patience.count());
    socket_->trustServiceOnly();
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

bool lock(int file) {
    while (flock(file, LOCK_EX))
        if (errno != EINTR) return false;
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
    const std::string line = header + text + '\n';
    const int file = safefile::openFile(path_, O_WRONLY | O_APPEND | O_CREAT, fileMode, owner_);
    if (file < 0) return;
    if (lock(file)) {
        const off_t end = lseek(file, 0, SEEK_END);
        // On a full disk, half a line would run into the next one.
        if (::write(file, line.data(), line.size()) != static_cast<ssize_t>(line.size()))
            std::ignore = ftruncate(file, end);
    }
    close(file);  // and unlocks it
}

}  // namespace kvr::log::targets
