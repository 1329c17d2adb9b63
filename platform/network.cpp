#include "platform/network.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

Reachability networkReachability() {
    const int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (fd < 0) return Reachability::Unknown;
    // An address that is nobody's: only the way to the outside leads there.
    sockaddr_in outside = {};
    outside.sin_family = AF_INET;
    outside.sin_port = htons(9);
    inet_pton(AF_INET, "203.0.113.1", &outside.sin_addr);
    const bool found = connect(fd, reinterpret_cast<sockaddr*>(&outside), sizeof outside) == 0;
    const int error = errno;
    close(fd);
    if (found) return Reachability::Reachable;
    return error == ENETUNREACH || error == EHOSTUNREACH ? Reachability::NotReachable
                                                         : Reachability::Unknown;
}

}  // namespace platform
