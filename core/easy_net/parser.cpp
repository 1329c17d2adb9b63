#include "core/easy_net/parser.h"

#include <stdexcept>
#include <string_view>

#include "common/proxy/httpresponse.h"
#include "core/messages/download.h"

namespace easy_net::http {

Parser::Parser(Message& message)
    : message_(message), answer_(std::make_unique<kvr::HttpResponse>(message.content)) {}

Parser::~Parser() = default;

bool Parser::complete(const char* data, unsigned int size) {
    std::string_view bytes(data, size);
    if (!(size > 0 ? answer_->feed(bytes) : answer_->end()))
        throw std::runtime_error(kvr::messages::receiving_failed());
    if (!answer_->complete()) return false;

    message_.setHeadline(answer_->headline());
    for (const auto& [name, value] : answer_->headers()) message_.setHeader(name, value);
    message_.setContentLength(static_cast<unsigned int>(message_.content.size()));
    return true;
}

}  // namespace easy_net::http
