// A login with a name and a password (RFC 1334).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace PPP {

class PapObserver {
public:
    virtual void sendPap(std::string_view packet) = 0;
    virtual void onPapAnswer(bool accepted) = 0;

protected:
    ~PapObserver() = default;
};

class PapNode {
public:
    /// Name and password have 255 bytes at most.
    PapNode(PapObserver& observer, const std::string& name, const std::string& password);

    void start();
    /// Only the first answer counts.
    void receive(std::string_view packet);

private:
    PapObserver& observer_;
    const std::string name_, password_;
    std::uint8_t id_ = 0;
    bool waits_ = false;  // for an answer
};

}  // namespace PPP
