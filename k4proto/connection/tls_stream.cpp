#include "k4proto/connection/tls_stream.h"

#include <openssl/err.h>

#include <algorithm>
#include <array>
#include <boost/asio/ssl/error.hpp>
#include <boost/asio/write.hpp>
#include <stdexcept>
#include <utility>

namespace k4proto::connection {

namespace asio = boost::asio;

TlsStream::TlsStream(asio::ip::tcp::socket& socket, SSL_CTX* context, const std::string& server,
                     Verify verify)
    : socket_(socket),
      tls_(SSL_new(context)),
      in_(BIO_new(BIO_s_mem())),
      out_(BIO_new(BIO_s_mem())),
      verify_(std::move(verify)) {
    SSL* const tls = tls_.get();
    BIO_set_mem_eof_return(in_, -1);  // more may come
    SSL_set_bio(tls, in_, out_);
    SSL_set_connect_state(tls);
    SSL_set_app_data(tls, this);
    SSL_set_verify(tls, SSL_VERIFY_PEER, [](int preverified, X509_STORE_CTX* certificate) -> int {
        const void* const tls =
            X509_STORE_CTX_get_ex_data(certificate, SSL_get_ex_data_X509_STORE_CTX_idx());
        const void* const stream = SSL_get_app_data(static_cast<const SSL*>(tls));
        return static_cast<const TlsStream*>(stream)->verify_(preverified, certificate);
    });
    if (!SSL_set_tlsext_host_name(tls, server.c_str()))
        throw std::runtime_error(osslwrap::lastError());
}

void TlsStream::handshake(Done done) {
    const auto step = [this] {
        ERR_clear_error();
        return SSL_do_handshake(tls_.get());
    };
    start(step, std::move(done));
}

void TlsStream::read(std::function<void(tls::Bytes)> take, Done end) {
    const auto takeAll = [this, take = std::move(take)] {
        std::array<std::uint8_t, SSL3_RT_MAX_PLAIN_LENGTH> content;
        for (;;) {
            ERR_clear_error();  // of those who took the last one
            const int length = SSL_read(tls_.get(), content.data(), content.size());
            if (length <= 0) return length;
            take(tls::Bytes(content).first(length));
            if (!socket_.is_open()) return length;
        }
    };
    start(takeAll, std::move(end));
}

void TlsStream::start(std::function<int()> step, Done done) {
    step_ = std::move(step);
    done_ = std::move(done);
    goOn(step_());
}

void TlsStream::goOn(int result) {
    const error_code error = errorOf(result);
    protect();
    if (error || result > 0) return std::exchange(done_, {})(error);
    const auto room = incoming_.room();
    socket_.async_read_some(asio::buffer(room.data(), room.size()),
                            [this](const error_code& error, std::size_t length) {
                                // Its owner may have closed the socket since these bytes came.
                                if (error || !socket_.is_open())
                                    return std::exchange(done_, {})(error);
                                int result = 0;
                                incoming_.give(length, in_, [&] { result = step_(); });
                                goOn(result);
                            });
}

void TlsStream::write(std::vector<tls::Bytes> contents, Done done) {
    for (const tls::Bytes content : contents)
        for (std::size_t at = 0; at < content.size(); at += SSL3_RT_MAX_PLAIN_LENGTH)
            contents_.push_back(content.subspan(
                at, std::min<std::size_t>(content.size() - at, SSL3_RT_MAX_PLAIN_LENGTH)));
    written_ = std::move(done);
    protect();
}

void TlsStream::protect() {
    int result = 1;
    {
        const tls::Ahead ahead(tls::Ahead::plain, contents_);
        while (result > 0 && !contents_.empty()) {
            const tls::Bytes next = contents_.front();
            ERR_clear_error();
            result = SSL_write(tls_.get(), next.data(), static_cast<int>(next.size()));
            if (result > 0) contents_.erase(contents_.begin());
        }
    }
    const error_code error = errorOf(result);
    if (!error) return send();
    contents_.clear();
    const Done written = std::exchange(written_, {});
    send();  // TLS tells the server
    if (written) written(error);
}

void TlsStream::send() {
    if (!sending_.empty()) return;  // goes on by itself
    sending_.resize(BIO_ctrl_pending(out_));
    if (sending_.empty()) {
        if (contents_.empty() && written_) std::exchange(written_, {})({});
        return;
    }
    BIO_read(out_, sending_.data(), static_cast<int>(sending_.size()));
    asio::async_write(socket_, asio::buffer(sending_),
                      [this](const error_code& error, std::size_t) {
                          sending_.clear();
                          if (!error) return send();
                          if (written_) std::exchange(written_, {})(error);
                      });
}

boost::system::error_code TlsStream::errorOf(int result) const {
    if (result > 0) return {};
    switch (SSL_get_error(tls_.get(), result)) {
        case SSL_ERROR_WANT_READ:
            return {};
        case SSL_ERROR_SSL:
            return {static_cast<int>(ERR_get_error()), asio::error::get_ssl_category()};
        default:
            return asio::error::eof;
    }
}

}  // namespace k4proto::connection
