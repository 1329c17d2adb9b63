// TLS over a connected socket. It sends and receives as many records at once as there are, so that
// their MACs can be made side by side.
#pragma once

#include <openssl/ssl.h>

#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <span>
#include <vector>

#include "k4proto/keys/openssl.h"
#include "k4proto/tls/incoming.h"

namespace k4proto::connection {

/// All of it runs on the thread of the socket, and so do the callbacks.
class TlsStream {
public:
    using error_code = boost::system::error_code;
    using Done = std::function<void(const error_code&)>;
    /// OpenSSL's verdict so far on one of the server's certificates, and which it is.
    using Verify = std::function<bool(bool preverified, X509_STORE_CTX*)>;

    /// Calls for a server of this name.
    TlsStream(boost::asio::ip::tcp::socket& socket, SSL_CTX* context, const std::string& server,
              Verify verify);
    TlsStream(const TlsStream&) = delete;
    TlsStream& operator=(const TlsStream&) = delete;

    void handshake(Done done);
    /// After the handshake, hands on all that comes until the connection ends.
    void read(std::function<void(tls::Bytes)> take, Done end);
    /// Each content becomes a record, or several if it is long. One call at a time, whose contents
    /// have to stay until it is done.
    void write(std::vector<tls::Bytes> contents, Done done);

private:
    /// Repeats the step with all that comes, until it succeeds or fails.
    void start(std::function<int()> step, Done done);
    void goOn(int result);

    /// Gives TLS what is to be written, as far as it takes it now: the server may want new keys
    /// first.
    void protect();
    /// Gives the socket what TLS has made.
    void send();

    /// None as long as TLS only waits for the server.
    error_code errorOf(int result) const;

    boost::asio::ip::tcp::socket& socket_;
    const osslwrap::Owned<SSL, SSL_free> tls_;
    BIO* const in_;   // from the server
    BIO* const out_;  // to the server
    const Verify verify_;

    tls::Incoming incoming_;
    std::function<int()> step_;
    Done done_;  // with the steps

    std::vector<tls::Bytes> contents_;  // to be written
    std::vector<char> sending_;         // what the socket is taking
    Done written_;
};

}  // namespace k4proto::connection
