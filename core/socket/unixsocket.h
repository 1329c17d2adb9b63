// A local datagram socket bound to a path. What it sends is masked with the channel key.
//
// One thread may send while another receives; two threads of one kind have to take turns.
#pragma once

#include <sys/types.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <span>
#include <string>

#include "common/api.h"
#include "core/socket/container.h"

class KVR_API UnixSocket {
public:
    /// What a peer announces is not believed beyond this.
    static constexpr unsigned int longestString = 16 * 1024 * 1024;

    /// Who is sent to and heard.
    enum class Peers {
        All,
        Service,  // only those that run as root or as this process's user
    };

    /// Takes over the path from whatever is there. An empty path stands for a fresh one of its own,
    /// /tmp/kvr_XXXXXX. Throws std::runtime_error.
    explicit UnixSocket(const std::string& path, Peers peers = Peers::All);
    UnixSocket(const UnixSocket&) = delete;
    UnixSocket& operator=(const UnixSocket&) = delete;
    /// Removes the path, unless another socket has taken it over.
    virtual ~UnixSocket();

    /// For each datagram that is sent or awaited.
    void setTimeout(unsigned int milliseconds);
    /// Ends every send, receive and wait, those in progress and all later ones.
    void shutdown();

    /// Asked again and again while a peer is there but has no room: false ends the wait.
    using Patience = std::function<bool()>;
    /// Masks `data` in place and sends it, in as many datagrams as it takes. Answers the bytes
    /// sent, or -1 for a path that no socket can have.
    int sendTo(Container& data, const std::string& path, const Patience& goesOn = {}) const;
    /// Fills `data`, sized by the caller, from as many datagrams as it takes. Answers its size, or
    /// 0 or -1.
    int receiveFrom(Container& data, std::string& from) const;
    int receive(Container& data) const;
    /// Receives one datagram, whatever its size. It stays masked, because it may be a part of what
    /// was masked as a whole. `user`: who runs the sender. Answers its size, or 0 or -1.
    int receiveDatagram(Container& data, std::string& from, uid_t* user = nullptr) const;
    /// 1: data can be read; 0: the time ran out; -errno.
    int waitForData(unsigned int seconds, unsigned int microseconds) const;

    /// A length of 4 bytes, then the text. -1 unless both went through; an empty text answers -1 as
    /// well.
    int sendStringTo(const std::string& text, const std::string& path) const;
    /// Answers the length, or -1. Longer texts than longestString are refused.
    int receiveString(std::string& text) const;
    template <typename T>
    bool receiveValue(T& value) const {
        Container data;
        data.Init(sizeof(T));
        if (receive(data) != static_cast<int>(sizeof(T))) return false;
        value = *reinterpret_cast<const T*>(data.buffer.data());
        return true;
    }

    const std::string& path() const { return path_; }

private:
    int sendChunks(const Container& data, const std::string& path, const Patience& goesOn) const;
    ssize_t awaitDatagram(uid_t* user = nullptr) const;
    ssize_t takeDatagram(std::span<unsigned char> space, std::string& from) const;
    bool ownsPath() const;

    int fd_ = -1;
    std::string path_;
    dev_t device_ = 0;  // with the inode: the file that binding made
    ino_t inode_ = 0;
    const bool trustedOnly_;
    std::chrono::milliseconds timeout_{0};  // none
    std::atomic<bool> ended_ = false;
};
