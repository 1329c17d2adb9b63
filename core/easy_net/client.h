// Asks a server over a connection that stands.
#pragma once

#include <vector>

#include "core/easy_net/message.h"
#include "core/easy_net/parser.h"

namespace easy_net::http {

/// The connection outlives the client.
template <typename Connection>
class Client {
public:
    explicit Client(const Connection& connection) : connection_(connection) {}

    /// Whatever the status. Throws what the connection and the parser throw.
    Response perform(const Request& request) const {
        connection_.transmit(request.stringify());
        Response response(0, "");
        Parser parser(response);
        std::vector<char> piece;
        piece.reserve(16384);
        do connection_.receive(piece);
        while (!parser.complete(piece.data(), static_cast<unsigned int>(piece.size())));
        return response;
    }

private:
    const Connection& connection_;
};

}  // namespace easy_net::http
