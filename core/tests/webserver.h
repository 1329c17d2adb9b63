// A web server, or a proxy, that says what a test wants.
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

/// Listens on a port of 127.0.0.1. The connections get their turns in order; those beyond the last
/// turn repeat it.
class WebServer {
public:
    /// One connection, closed when its turn is over.
    class Peer {
    public:
        explicit Peer(int fd) : fd_(fd) {}
        Peer(const Peer&) = delete;
        ~Peer() {
            SSL_free(tls_);
            close(fd_);
        }

        /// The client's next request, or what there was of it.
        std::string request() {
            std::string text;
            for (char c; !text.ends_with("\r\n\r\n") && read(c) == 1;) text += c;
            return text;
        }
        /// Answers whether the client took it.
        bool send(const std::string& text) {
            const auto size = static_cast<int>(text.size());
            return (tls_ ? SSL_write(tls_, text.data(), size)
                         : ::send(fd_, text.data(), text.size(), MSG_NOSIGNAL)) == size;
        }
        /// Waits until the client closes.
        void linger() {
            for (char c; read(c) == 1;) continue;
        }
        /// Makes the end of the turn a reset after an orderly end.
        void reset() {
            shutdown(fd_, SHUT_WR);
            const struct linger atOnce = {1, 0};
            setsockopt(fd_, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
        }
        void secure(SSL_CTX* context) {
            tls_ = SSL_new(context);
            SSL_set_fd(tls_, fd_);
            SSL_accept(tls_);
        }
        SSL* tls() const { return tls_; }

    private:
        ssize_t read(char& c) { return tls_ ? SSL_read(tls_, &c, 1) : recv(fd_, &c, 1, 0); }

        const int fd_;
        SSL* tls_ = nullptr;
    };
    using Turn = std::function<void(Peer&)>;

    explicit WebServer(std::vector<Turn> turns) : turns_(std::move(turns)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t length = sizeof address;
        auto* const generic = reinterpret_cast<sockaddr*>(&address);
        EXPECT_EQ(bind(fd_, generic, length), 0);
        EXPECT_EQ(listen(fd_, 16), 0);
        EXPECT_EQ(getsockname(fd_, generic, &length), 0);
        port_ = ntohs(address.sin_port);
        thread_ = std::thread([this] { serve(); });
    }
    /// Gives every client the same answer.
    explicit WebServer(const std::string& answer)
        : WebServer(std::vector<Turn>{[=, this](Peer& peer) {
              requests.push_back(peer.request());
              peer.send(answer);
          }}) {}
    ~WebServer() {
        shutdown(fd_, SHUT_RDWR);
        thread_.join();
        close(fd_);
    }

    std::uint16_t port() const { return port_; }
    std::string address() const { return "127.0.0.1:" + std::to_string(port_); }

    std::vector<std::string> requests;  // of the second constructor's clients

private:
    void serve() {
        sigset_t blocked;
        sigemptyset(&blocked);
        sigaddset(&blocked, SIGPIPE);  // of this side; the client's must show
        pthread_sigmask(SIG_BLOCK, &blocked, nullptr);
        for (std::size_t turn = 0;; ++turn) {
            const int client = accept(fd_, nullptr, nullptr);
            if (client < 0) return;
            Peer peer(client);
            turns_[std::min(turn, turns_.size() - 1)](peer);
        }
    }

    const int fd_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const std::vector<Turn> turns_;
    std::uint16_t port_ = 0;
    std::thread thread_;
};
