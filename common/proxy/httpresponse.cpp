#include "common/proxy/httpresponse.h"

#include <strings.h>

#include <algorithm>

namespace kvr {

/// What the parser tells.
struct HttpResponse::Events {
    static HttpResponse& answer(http_parser* parser) {
        return *static_cast<HttpResponse*>(parser->data);
    }

    static int status(http_parser* parser, const char* text, std::size_t length) {
        answer(parser).reason_.append(text, length);
        return 0;
    }
    static int headerField(http_parser* parser, const char* text, std::size_t length) {
        auto& self = answer(parser);
        if (self.inValue_ || self.headers_.empty()) self.headers_.emplace_back();
        self.inValue_ = false;
        self.headers_.back().first.append(text, length);
        return 0;
    }
    static int headerValue(http_parser* parser, const char* text, std::size_t length) {
        auto& self = answer(parser);
        self.inValue_ = true;
        self.headers_.back().second.append(text, length);
        return 0;
    }
    static int headersComplete(http_parser* parser) {
        auto& self = answer(parser);
        self.headersComplete_ = true;
        return self.toConnect_ && parser->status_code / 100 == 2 ? 2 : 0;  // 2: no HTTP follows
    }
    static int body(http_parser* parser, const char* bytes, std::size_t length) {
        if (auto* const text = answer(parser).body_) text->append(bytes, length);
        return 0;
    }
    static int messageComplete(http_parser* parser) {
        answer(parser).complete_ = true;
        http_parser_pause(parser, 1);  // what follows is no HTTP
        return 0;
    }

    static constexpr http_parser_settings table = [] {
        http_parser_settings settings{};
        settings.on_status = status;
        settings.on_header_field = headerField;
        settings.on_header_value = headerValue;
        settings.on_headers_complete = headersComplete;
        settings.on_body = body;
        settings.on_message_complete = messageComplete;
        return settings;
    }();
};

HttpResponse::HttpResponse(bool toConnect) : toConnect_(toConnect) {
    http_parser_init(&parser_, HTTP_RESPONSE);
}

HttpResponse::HttpResponse(std::string& body) : body_(&body), maxLength_(64 << 20) {
    http_parser_init(&parser_, HTTP_RESPONSE);
}

bool HttpResponse::feed(std::string_view& bytes) {
    if (complete_ || bytes.empty()) return true;
    parser_.data = this;
    const std::size_t taken =
        http_parser_execute(&parser_, &Events::table, bytes.data(), bytes.size());
    bytes.remove_prefix(taken);
    length_ += taken;
    return (complete_ || HTTP_PARSER_ERRNO(&parser_) == HPE_OK) && length_ <= maxLength_;
}

bool HttpResponse::end() {
    parser_.data = this;
    if (!complete_) http_parser_execute(&parser_, &Events::table, nullptr, 0);
    return complete_;
}

std::string HttpResponse::headline() const {
    return "HTTP/" + std::to_string(parser_.http_major) + "." + std::to_string(parser_.http_minor) +
           " " + std::to_string(parser_.status_code) + " " + reason_;
}

std::string_view HttpResponse::header(std::string_view name) const {
    const auto found = std::ranges::find_if(headers_, [&](const auto& header) {
        return header.first.size() == name.size() &&
               strncasecmp(header.first.data(), name.data(), name.size()) == 0;
    });
    return found == headers_.end() ? std::string_view() : found->second;
}

}  // namespace kvr
