#include "testbed/k4gateway/request.h"

#include <algorithm>

namespace k4gateway {
namespace {

const Answer accepted{true,
                      "HTTP/1.1 101 Switching Protocols\r\n"
                      "Upgrade: websocket\r\nConnection: Upgrade\r\n\r\n"};

Answer refused(const std::string& status, const std::string& header = "") {
    return {false, "HTTP/1.1 " + status + "\r\nContent-Length: 0\r\n" + header + "\r\n"};
}

const Answer badRequest = refused("400 Bad Request");
const Answer oneTimePasswordNeeded = refused("401 Unauthorized", "X-NeedOTP: 1\r\n");
const Answer wrongLogin = refused("403 Forbidden", "X-Client-Message-Code: 10\r\n");
const Answer wrongOneTimePassword = refused("403 Forbidden", "X-Client-Message-Code: 20\r\n");

/// The value of a header as it was sent, blanks included; empty without one.
std::string_view header(std::string_view request, const std::string& name) {
    const std::string start = "\r\n" + name + ": ";
    const auto found = request.find(start);
    if (found == request.npos) return {};
    request.remove_prefix(found + start.size());
    return request.substr(0, request.find("\r\n"));
}

}  // namespace

Answer answerRequest(std::string_view request, bool certified, std::vector<User>& users) {
    if (!request.starts_with("GET /wskaserv HTTP/1.1\r\n") ||
        header(request, "Upgrade") != "websocket" || header(request, "Connection") != "Upgrade" ||
        header(request, "Host").empty())
        return badRequest;

    const auto login = header(request, "UserLogin"), password = header(request, "UserPassword");
    if (login.empty()) return certified ? accepted : wrongLogin;
    const auto user =
        std::ranges::find_if(users, [&](const User& known) { return known.login == login; });
    if (user == users.end()) return wrongLogin;

    if (header(request, "X-OTP") == "1") {
        const bool right = user->passwordShown && password == user->oneTimePassword;
        user->passwordShown = false;
        return right ? accepted : wrongOneTimePassword;
    }
    if (password != user->password) return wrongLogin;
    user->passwordShown = !user->oneTimePassword.empty();
    return user->passwordShown ? oneTimePasswordNeeded : accepted;
}

}  // namespace k4gateway
