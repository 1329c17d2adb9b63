// Downloads go on when the GOST generator, which serves OpenSSL, is broken.
#pragma once

namespace easy_net::ssl {

/// While one of these lives, OpenSSL has numbers to give: its own if nothing else. That holds for
/// the whole process.
class ReadyRandom {
public:
    ReadyRandom();
    ReadyRandom(const ReadyRandom&) = delete;
    ReadyRandom& operator=(const ReadyRandom&) = delete;
    ~ReadyRandom();

private:
    bool shares_;  // in the replaced method
};

}  // namespace easy_net::ssl
