// A client made of plain OpenSSL calls.
#pragma once

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <sys/socket.h>

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>

class Client {
public:
    /// Connects to a port of 127.0.0.1.
    explicit Client(std::uint16_t port)
        : connection_(BIO_new_connect(("127.0.0.1:" + std::to_string(port)).c_str())) {
        check(BIO_do_connect(connection_.get()) == 1);
        const timeval patience{10, 0};
        setsockopt(static_cast<int>(BIO_get_fd(connection_.get(), nullptr)), SOL_SOCKET,
                   SO_RCVTIMEO, &patience, sizeof patience);
    }

    /// Begins TLS. Throws what OpenSSL says when the server doesn't pass.
    void secure(SSL_CTX* context) {
        connection_.reset(BIO_push(BIO_new_ssl(context, 1), connection_.release()));
        check(BIO_do_handshake(connection_.get()) == 1);
    }

    void send(const std::string& bytes) {
        const int length = static_cast<int>(bytes.size());
        check(BIO_write(connection_.get(), bytes.data(), length) == length);
    }

    /// What has come, at most one TLS record. Empty when the server has closed in good order.
    std::string receive() {
        std::string bytes(16384, '\0');
        const int length =
            BIO_read(connection_.get(), bytes.data(), static_cast<int>(bytes.size()));
        check(length > 0 || (length == 0 && ERR_peek_error() == 0));
        bytes.resize(length);
        return bytes;
    }

    /// Exactly so many bytes.
    std::string receive(std::size_t length) {
        while (rest_.size() < length) {
            const std::string more = receive();
            if (more.empty()) throw std::runtime_error("closed");
            rest_ += more;
        }
        const std::string bytes = rest_.substr(0, length);
        rest_.erase(0, length);
        return bytes;
    }

private:
    struct Free {
        void operator()(BIO* bio) const { BIO_free_all(bio); }
    };

    static void check(bool success) {
        if (success) return;
        const char* reason = ERR_reason_error_string(ERR_peek_last_error());
        ERR_clear_error();
        throw std::runtime_error(reason ? reason : "connection lost");
    }

    std::unique_ptr<BIO, Free> connection_;
    std::string rest_;
};
