// Reads an HTTP answer, which may arrive in pieces.
#pragma once

#include <memory>

#include "common/api.h"
#include "core/easy_net/message.h"

namespace kvr {
class HttpResponse;
}

namespace easy_net::http {

class KVR_API Parser {
public:
    /// Fills the message, which outlives the parser.
    explicit Parser(Message& message);
    ~Parser();

    /// Takes what has arrived; nothing means that the server has closed. Answers whether the
    /// message is complete. Throws std::runtime_error when it never will be, or is larger than
    /// anybody in good faith sends.
    bool complete(const char* data, unsigned int size);

private:
    Message& message_;
    std::unique_ptr<kvr::HttpResponse> answer_;
};

}  // namespace easy_net::http
