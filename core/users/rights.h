// A user's files, touched with that user's rights.
//
// Whoever works for others as root can be led astray by them: by a link, or by any path that they
// name. Under their own rights the system refuses what it would refuse them, and what is made
// belongs to them.
//
//     const std::string list = kvr::asUser("ivan", [&] { return safefile::readFile(path); });
#pragma once

#include <sys/types.h>

#include <future>
#include <string>

#include "common/api.h"

namespace kvr {

/// For asUser: the calling thread loses its rights to files for good.
KVR_API void takeRightsOf(const std::string& user);

/// Does the work, on a thread of its own, with the user's rights to files. Answers and throws what
/// the work does; std::system_error or std::runtime_error when this process cannot have those
/// rights. Files that the work leaves open stay usable, so it should read or write them itself.
template <typename Work>
auto asUser(const std::string& user, const Work& work) {
    const auto run = [&] {
        takeRightsOf(user);
        return work();
    };
    return std::async(std::launch::async, run).get();
}

/// From now on, neither this thread nor those that it starts follow links in /proc to what other
/// processes see. Any user can mount file systems there that never answer whoever looks for a name
/// in them, so a service's threads that take paths from users begin with this. They can't mount
/// anything either, nor move files between folders. Needs root; does nothing before Linux 5.13.
KVR_API void keepToOwnMounts();

/// In the middle of such work, the process's own rights for what is not the user's, as long as this
/// lives: the log, for instance.
class KVR_API OwnRights {
public:
    OwnRights();
    OwnRights(const OwnRights&) = delete;
    OwnRights& operator=(const OwnRights&) = delete;
    ~OwnRights();

private:
    const uid_t user_;
};

}  // namespace kvr
