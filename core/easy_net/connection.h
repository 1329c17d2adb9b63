// TCP connections to servers, with TLS or without.
//
// A server that does not answer is given up after nine seconds, and one that never comes to an end
// after five minutes.
#pragma once

#include <sys/socket.h>

#include <chrono>
#include <exception>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "common/api.h"

struct addrinfo;

namespace easy_net::ssl {

/// Starts OpenSSL. Connections do that themselves.
KVR_API void initialize();

/// TLS has failed. Empties OpenSSL's queue of errors into its text.
class KVR_API Error : public std::exception {
public:
    explicit Error(const std::string& text);
    const char* what() const noexcept override { return message_.c_str(); }

private:
    std::string message_;
};

/// Where a server is. Of several addresses the first counts.
class KVR_API Address {
public:
    /// Asks the system's resolver, until told to stop. Throws std::runtime_error.
    Address(const std::string& host, const std::string& service, const std::stop_token& stop = {});
    Address(const std::string& host, unsigned short port, const std::stop_token& stop = {})
        : Address(host, std::to_string(port), stop) {}

    int getFamily() const;
    const sockaddr* getNative() const;
    socklen_t getLength() const;
    unsigned short getPort() const;
    /// Whether it is one of this machine's.
    bool isLocal() const;
    /// As it was given.
    const std::string& getHostname() const { return host_; }

private:
    std::string host_;
    std::unique_ptr<addrinfo, void (*)(addrinfo*)> info_;
};

/// Used by one thread at a time. What fails throws std::runtime_error, or Error when it is due to
/// TLS.
class KVR_API Connection {
public:
    enum Mode : int {
        Auto = 0,  // TLS on the ports 443 and 22
        Plain = 1,
        Secure = 2,
    };

    /// Connects. `limit` ends the connection even if the server goes on answering, and so does
    /// `stop`, at once.
    Connection(const Address& address, Mode mode,
               std::chrono::milliseconds limit = std::chrono::minutes(5),
               const std::stop_token& stop = {});
    Connection(Connection&& other) noexcept;
    ~Connection();

    /// Begins TLS on a plain connection, such as a tunnel through a proxy. Whoever the server is:
    /// see isTrusted().
    void secure(const std::string& hostname);
    /// Whether the server has proved to be the host that was asked for. Only then may it see
    /// secrets.
    bool isTrusted() const;
    /// Whether the server is this machine.
    bool isLocal() const;
    void shutdown();

    /// For each step, in place of nine seconds.
    void setTimeout(unsigned int milliseconds);

    /// Answers how much of it has gone.
    unsigned int transmitSome(const char* data, unsigned int size) const;
    void transmit(const std::string& text) const;
    /// Reads at most as much as the buffer has capacity for, and sizes it to what has come. It is
    /// empty when the server has closed, or has not answered in time over TLS.
    void receive(std::vector<char>& buffer) const;

private:
    struct State;
    std::unique_ptr<State> state_;  // none once it is shut down
};

}  // namespace easy_net::ssl
