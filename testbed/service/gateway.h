// A connection to a gateway of any generation, as sessions see it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "core/config/records.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "k3crypto/auth/seccontainer.h"
#include "testbed/service/options.h"
#include "testbed/tunnel/device.h"

namespace service {

/// Why a connection ended, and what is left to try.
struct End {
    enum Chance {
        ForGood,     // only the user can change it: his password, his certificate, his wish
        NotHere,     // this gateway won't have him; another one may
        MayRecover,  // the same one may, too
    };
    enum Secret { None, UserPassword, KeyPassword, OneTimePassword };

    Chance chance = ForGood;
    int result = 0;       // an error code of the message catalogue
    std::string reason;   // for the user
    Secret wrong = None;  // another one may do
};

struct Traffic {
    std::uint64_t receivedPackets = 0, sentPackets = 0, receivedBytes = 0, sentBytes = 0;

    Traffic& operator+=(const Traffic& other) {
        receivedPackets += other.receivedPackets;
        sentPackets += other.sentPackets;
        receivedBytes += other.receivedBytes;
        sentBytes += other.sentBytes;
        return *this;
    }
};

/// Whoever wants the connection. Called from its threads, and may take his time.
class Owner {
public:
    virtual void onProgress(const std::string& text) = 0;
    /// The tunnel carries traffic.
    virtual void onUp() = 0;
    /// Comes once, and last.
    virtual void onEnd(End end) = 0;
    /// What speaks against a gateway that shows this certificate, in DER, if anything does.
    /// `verified`: an authority vouches that it belongs there.
    virtual std::optional<End> objectionTo(const SecContainer& certificate, bool verified) = 0;
    /// Nothing: the user has none.
    virtual std::optional<KvrSecContainer> oneTimePassword() = 0;

protected:
    ~Owner() = default;
};

class Connection {
public:
    /// Only after onEnd().
    virtual ~Connection() = default;
    /// Brings about its end, and may wait for it. `cutOff`: without a good-bye, since the gateway
    /// can't hear it. That may follow a call that wanted one.
    virtual void close(bool cutOff) = 0;
    virtual Traffic traffic() const = 0;
};

/// What an attempt to connect goes by.
struct Plan {
    const std::string user;
    const _Account profile;
    const ConnectionConfigStruct address;  // one of the profile's gateways
    const Options options;
    std::string host = {};                 // where it is, or its proxy: a name or an address
    testbed::TunDevice* device = nullptr;  // null: the connection is only played
};

// Start one attempt. They throw a Failure when the profile lacks something.
std::unique_ptr<Connection> connectK3(const Plan& plan, Owner& owner);
std::unique_ptr<Connection> connectK4(const Plan& plan, Owner& owner);

}  // namespace service
