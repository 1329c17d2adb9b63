#include "testbed/service/tunnels.h"

#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/connection.h"
#include "core/users/personals.h"
#include "core/users/rights.h"
#include "testbed/service/access.h"

namespace service {
void Tunnels::handle(const std::shared_ptr<Client>& client, std::uint32_t type, Reader content) {
    using enum Ask;
    switch (static_cast<Ask>(type)) {
        case Connect:
            return connect(Request(client), content);
        case Disconnect:
            return disconnect(client, content);
        case Statistics:
            return tellStatistics(Request(client));
        case TrustServer:
        case RefuseServer:
        case KeyPasswordChanged:
        case KeyPasswordStays:
        case KeyPassword:
        case UserPassword:
        case OneTimePassword:
        case NoPassword:
            if (session_) session_->answer(*client, static_cast<Ask>(type), content);
            return;
        case Parameters:  // read from the profile at the next connection
        case Locale:
            return Request(client).finish(0);
        case LogLine:
            return log(Request(client), content);
    }
    Request(client).finish(kvr::result::invalidParameters);
}

void Tunnels::connect(Request request, Reader content) {
    const Wish wish(content);
    if (!mayActFor(*request.client(), wish.user)) return request.finish(kvr::result::accessDenied);
    if (session_ && !session_->over()) {
        if (session_->user() != wish.user) return request.finish(kvr::result::otherUserConnected);
        request.client()->tell(Tell::Warning, kvr::messages::already_connected());
        return request.finish(kvr::result::connectionFailed);
    }
    _Account profile(wish.profile);
    const auto read = [&] {
        return Config(Personals(wish.user, "").CfgPath()).GetAccount(profile);
    };
    if (kvr::asUser(wish.user, read) < 0) return request.finish(kvr::result::profileNotFound);
    if (addressesOf(profile, wish.address).empty())
        return request.finish(kvr::result::configurationNotRead);
    session_.reset();
    session_ = std::make_unique<Session>(std::move(request), wish, profile, options_);
}

void Tunnels::disconnect(const std::shared_ptr<Client>& client, Reader content) {
    Reader start = content;
    // A connect request begins with the length of a name.
    if (start.number<std::uint32_t>() != 0) {
        if (session_) session_->callOff(*client);
        return;
    }
    Request request(client);
    content.take(4);
    const std::string server = content.field(128);
    content.take(109);
    const std::string user = content.field(65);
    if (!mayActFor(*client, user)) return request.finish(kvr::result::accessDenied);
    if (!session_ || session_->user() != user || !session_->leadsTo(server))
        return request.finish(kvr::result::connectionNotFound);
    session_->disconnect(std::move(request));
}

void Tunnels::tellStatistics(Request request) const {
    if (session_ && !session_->over()) request.client()->tell(Tell::Session, session_->record());
    request.finish(0);
}

void Tunnels::log(Request request, Reader content) {
    const auto level = content.number<std::int32_t>();
    const std::string user = content.field(65), text = content.field(content.left());
    if (!mayActFor(*request.client(), user)) return request.finish(kvr::result::accessDenied);
    kvr::log::options().makeMessage(level & 7, "<%s> %s") % user % text;
    request.finish(0);
}

}  // namespace service
