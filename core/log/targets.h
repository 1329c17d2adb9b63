// Where the log of a process can go: to the system, to the service, into a file.
//
// A record that cannot be delivered is dropped; the program goes on.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "common/api.h"
#include "core/log/log.h"
#include "core/socket/unixsocket.h"
#include "core/users/safefile.h"

namespace kvr::log::targets {

class KVR_API System final : public Target {
public:
    std::string id() const override { return "syslog"; }
    void write(int priorityAndFacility, const std::string& text,
               const std::string& header) override;
};

/// Sends every record with a text to the service's log socket. The datagrams of one record:
///
///     priority and facility   int, 4 bytes
///     length of the text      unsigned, 4 bytes
///     text                    one or more datagrams
///     length of the header    unsigned, 4 bytes
///     header                  none, one or more datagrams
///
/// When the service is there but does not read, the program waits for a moment once, and then does
/// without it for the time of `pause`.
class KVR_API Daemon final : public Target {
public:
    explicit Daemon(std::string service = "/tmp/kvrlogm.soc",
                    std::chrono::milliseconds pause = std::chrono::seconds(5));
    std::string id() const override { return "daemon"; }
    void write(int priorityAndFacility, const std::string& text,
               const std::string& header) override;

private:
    bool send(int priorityAndFacility, const std::string& text, const std::string& header);
    void openSocket();

    const std::string service_;
    const std::chrono::milliseconds pause_;
    std::chrono::steady_clock::time_point silentUntil_;
    std::unique_ptr<UnixSocket> socket_;
};

/// Appends "header text" lines. Several processes may write to one file, which may also be moved
/// away at any time. Beyond 64 MB it goes on in a new one: the old file is then PATH.1, in place of
/// the last such.
class KVR_API File final : public Target {
public:
    /// `owner`: the user whose tree holds the file, when that is not the one who logs.
    explicit File(const std::string& path, std::optional<safefile::Owner> owner = {});
    std::string id() const override { return "file:" + path_; }
    void write(int priorityAndFacility, const std::string& text,
               const std::string& header) override;

private:
    void startAnew(int file);

    const std::string path_;
    const std::optional<safefile::Owner> owner_;
    bool occupied_ = false;  // somebody keeps the file locked
};

}  // namespace kvr::log::targets
