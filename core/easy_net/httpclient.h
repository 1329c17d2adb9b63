// Fetches what HTTP servers offer, through the machine's proxy if it has one.
#pragma once

#include <chrono>

#include "common/api.h"
#include "core/easy_net/connection.h"
#include "core/easy_net/message.h"
#include "k4proto/params.h"

class KVR_API HttpClient {
public:
    /// Reads the proxy settings; later changes count for the next client. No request takes longer
    /// than the limit.
    explicit HttpClient(std::chrono::milliseconds limit = std::chrono::minutes(5));

    /// Answers whatever the status. Throws std::exception with a text for users when there is no
    /// answer.
    easy_net::http::Response perform(const easy_net::http::Request& request) const;
    /// To the server, or to the proxy where that relays the request.
    easy_net::ssl::Connection makeConnection(const easy_net::http::Request& request) const;

private:
    /// Proxies take requests for plain HTTP as they are, and open tunnels for everything else.
    bool relays(const easy_net::http::Request& request) const;

    const std::chrono::milliseconds limit_;
    k4proto::ConnectionParams proxy_;
};
