// The request that opens the websocket, and who is let in.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "testbed/k4gateway/options.h"

namespace k4gateway {

struct Answer {
    bool accepted;
    std::string text;
};

/// Answers a whole request. A client with a certificate (`certified`) needs no login.
Answer answerRequest(std::string_view request, bool certified, std::vector<User>& users);

}  // namespace k4gateway
