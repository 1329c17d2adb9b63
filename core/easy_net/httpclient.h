// Fetches what HTTP servers offer, through the machine's proxy if it has one.
#pragma once

#include <chrono>
#include <stop_token>

#include "common/api.h"
#include "core/easy_net/connection.h"
#include "core/easy_net/message.h"
#include "core/settings/proxysettings.h"
#include "k4proto/params.h"

class KVR_API HttpClient {
public:
    /// Reads the proxy settings; later changes count for the next client. Whatever it does ends
    /// with the limit, or at once when it is told to stop.
    explicit HttpClient(std::chrono::milliseconds limit = std::chrono::minutes(5),
                        std::stop_token stop = {});

    /// Answers whatever the status. Throws std::exception with a text for users when there is no
    /// answer.
    easy_net::http::Response perform(const easy_net::http::Request& request) const;
    /// The document at an address, or where its server says that it is now. Only to web servers,
    /// and never from another machine to this one, whose own services may trust whoever is here.
    easy_net::http::Response get(easy_net::http::Url url) const;
    /// To the server, or to the proxy where that relays the request.
    easy_net::ssl::Connection makeConnection(const easy_net::http::Request& request) const;

private:
    /// The proxy, and what it wants to have, or no proxy. Asks the proxy if it is to choose.
    k4proto::ConnectionParams findWay(const easy_net::http::Request& request) const;

    /// Whether a proxy on this machine would ask the machine itself.
    bool leadsBack(const easy_net::http::Request& request) const;

    easy_net::ssl::Connection connect(const std::string& host, unsigned short port,
                                      easy_net::ssl::Connection::Mode mode) const;
    easy_net::ssl::Connection makeConnection(const easy_net::http::Request& request,
                                             const k4proto::ConnectionParams& way) const;
    easy_net::http::Response perform(const easy_net::http::Request& request,
                                     const k4proto::ConnectionParams& way,
                                     const easy_net::ssl::Connection& connection) const;

    const std::chrono::steady_clock::time_point end_;
    const std::stop_token stop_;
    ProxySettingsData proxy_;
};
