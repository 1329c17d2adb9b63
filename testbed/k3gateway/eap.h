// The gateway's side of the authentication: the handshake's requests in EAP packets.
#pragma once

#include "testbed/k3gateway/options.h"

namespace k3gateway {

class Eap {
public:
    explicit Eap(const Options& options);

    /// What next() is about to send; Stage::ipcp when the client knows that it is accepted.
    Stage stage() const { return stage_; }
    /// The next packets, which usually are one. Throws std::runtime_error when the client is to be
    /// refused.
    std::vector<std::string> next();
    /// Whether the client's packet answers the last one. Throws as well.
    bool take(std::string_view packet);
    /// Tells the client that it is refused.
    std::string refusal();

    const Handshake& handshake() const { return handshake_; }

private:
    std::string request();

    const Options& options_;
    Handshake handshake_;
    Stage stage_ = Stage::identity;
    unsigned char id_ = 0;
    std::string rest_;   // of a message that travels in fragments
    std::string reply_;  // the client's last message
};

}  // namespace k3gateway
