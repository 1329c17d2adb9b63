// Reads one HTTP answer, which may arrive in pieces.
#pragma once

#include <http_parser.h>

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kvr {

class HttpResponse {
public:
    /// The body is read over, not kept. A good answer to CONNECT has none, whatever its headers
    /// say.
    explicit HttpResponse(bool toConnect = false);
    /// Appends the body to a text that outlives this object.
    explicit HttpResponse(std::string& body);

    /// Takes off the front of `bytes` what belongs to the answer. False: it is no HTTP answer, or
    /// longer than anybody in good faith sends.
    bool feed(std::string_view& bytes);
    /// The server has closed, which completes a body of unknown length. False: it was too early.
    bool end();

    bool headersComplete() const { return headersComplete_; }
    bool complete() const { return complete_; }

    // Once the headers are complete.
    int status() const { return static_cast<int>(parser_.status_code); }
    /// The first line, with single blanks.
    std::string headline() const;
    /// The value as it was sent, blanks at its end included; empty without such a header. Names
    /// match in any case.
    std::string_view header(std::string_view name) const;
    const std::vector<std::pair<std::string, std::string>>& headers() const { return headers_; }

private:
    struct Events;

    bool toConnect_ = false;
    std::string* body_ = nullptr;
    std::size_t maxLength_ = 1 << 20;
    http_parser parser_;
    std::size_t length_ = 0;
    bool headersComplete_ = false, complete_ = false;
    bool inValue_ = false;
    std::string reason_;
    std::vector<std::pair<std::string, std::string>> headers_;
};

}  // namespace kvr
