// Looks names up for a connector that may have to end at any moment. Nothing ends a question to a
// silent name server early, so the thread that waits for the answer goes on alone.
#pragma once

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <memory>
#include <string>

namespace k4proto::connection {

class Lookup {
public:
    using Addresses = boost::asio::ip::tcp::resolver::results_type;
    using Handler = std::function<void(const boost::system::error_code&, const Addresses&)>;

    explicit Lookup(boost::asio::io_context& context);
    Lookup(const Lookup&) = delete;
    Lookup& operator=(const Lookup&) = delete;
    /// The context may go after this.
    ~Lookup();

    /// The handler runs in the context, if that is still there.
    void start(const std::string& host, int port, Handler handler);

private:
    struct Context;
    const std::shared_ptr<Context> context_;
};

}  // namespace k4proto::connection
