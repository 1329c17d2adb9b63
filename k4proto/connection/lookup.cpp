#include "k4proto/connection/lookup.h"

#include <boost/asio/post.hpp>
#include <mutex>
#include <thread>
#include <utility>

namespace k4proto::connection {

using boost::asio::ip::tcp;

struct Lookup::Context {
    std::mutex mutex;
    boost::asio::io_context* context;  // null when it has gone
};

Lookup::Lookup(boost::asio::io_context& context) : context_(std::make_shared<Context>()) {
    context_->context = &context;
}

Lookup::~Lookup() {
    const std::lock_guard lock(context_->mutex);
    context_->context = nullptr;
}

void Lookup::start(const std::string& host, int port, Handler handler) {
    std::thread([home = context_, host, port, handler = std::move(handler)] {
        boost::asio::io_context own;
        boost::system::error_code error;
        const auto addresses = tcp::resolver(own).resolve(host, std::to_string(port),
                                                          tcp::resolver::address_configured, error);
        const std::lock_guard lock(home->mutex);
        if (home->context) boost::asio::post(*home->context, [=] { handler(error, addresses); });
    }).detach();
}

}  // namespace k4proto::connection
