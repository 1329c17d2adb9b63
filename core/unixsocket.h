// A local datagram socket bound to a path. What it sends is masked with the channel key.
#pragma once

#include <sys/un.h>

#include <string>

#include "core/container.h"

class UnixSocket {
public:
    /// An empty path stands for a fresh one of its own, /tmp/kvr_XXXXXX. Throws std::runtime_error.
    explicit UnixSocket(const std::string& path);
    UnixSocket(const UnixSocket&) = delete;
    UnixSocket& operator=(const UnixSocket&) = delete;
    virtual ~UnixSocket();

    void setTimeout(unsigned int milliseconds);
    /// From now on only peers that run as root or as this process's user are sent to and heard.
    void trustServiceOnly();

    /// Masks `data` in place and sends it, in as many datagrams as it takes. Answers the bytes
    /// sent, or -1.
    int sendTo(Container& data, const std::string& path) const;
    /// Fills `data`, sized by the caller, from as many datagrams as it takes. Answers its size, or
    /// 0 or -1.
    int receiveFrom(Container& data, std::string& from) const;
    int receive(Container& data) const;
    /// Receives one datagram, whatever its size. Answers its size, or 0 or -1.
    int receiveDatagram(Container& data, std::string& from) const;
    /// 1: data can be read; 0: the time ran out; -errno.
    int waitForData(unsigned int seconds, unsigned int microseconds) const;

    /// A length of 4 bytes, then the text. -1 unless both went through; an empty text answers -1 as
    /// well.
    int sendStringTo(const std::string& text, const std::string& path) const;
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
    int fd_ = -1;
    std::string path_;
    bool trusted_only_ = false;
};
