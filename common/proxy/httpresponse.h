// Reads one HTTP answer, which may arrive in pieces.
#pragma once

#include <http_parser.h>

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kvr {

/// The body is read over, not kept.
class HttpResponse {
public:
    /// A good answer to CONNECT has no body, whatever its headers say.
    explicit HttpResponse(bool toConnect = false);

    /// Takes off the front of `bytes` what belongs to the answer. False: it is no HTTP answer, or
    /// longer than anybody in good faith sends.
    bool feed(std::string_view& bytes);

    bool headersComplete() const { return headersComplete_; }
    bool complete() const { return complete_; }

    // Once the headers are complete.
    int status() const { return static_cast<int>(parser_.status_code); }
    /// The value as it was sent, blanks at its end included; empty without such a header. Names
    /// match in any case.
    std::string_view header(std::string_view name) const;

private:
    struct Events;

    bool toConnect_;
    http_parser parser_;
    std::size_t length_ = 0;
    bool headersComplete_ = false, complete_ = false;
    bool inValue_ = false;
    std::vector<std::pair<std::string, std::string>> headers_;
};

}  // namespace kvr
