#include "core/messages/download.h"

namespace kvr::messages {

std::string downloaded_resources(int count, const std::string& server) {
    if (count < 1) return fill("There are no resources on TLS server %s", {server});
    if (count == 1) return fill("Downloaded %d resource from TLS server %s", {count, server});
    return fill("Downloaded %d resources from TLS server %s", {count, server});
}

}  // namespace kvr::messages
