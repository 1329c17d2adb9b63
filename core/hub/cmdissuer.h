// The client of one of the service's sockets: sends requests and receives replies, notices and
// questions.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>

#include "common/api.h"
#include "core/hub/message.h"
#include "core/socket/unixsocket.h"

namespace UserInterface {

class HUI;

/// A thread of its own receives. It hands each message to the owner's CallbackNotify and then puts
/// it into the queue of replies, so what a callback keeps is complete when Put returns. While a
/// callback runs, for instance because the user is being asked, nothing else is received.
///
/// All operations may be called from any thread. Requests that wait for a reply take turns, so a
/// callback must not wait for one on its own issuer; it may Send.
class KVR_API CmdIssuer {
public:
    struct Reply {
        std::int64_t time;  // when it came, in seconds
        Message message;
    };

    /// Throws std::runtime_error when there can be no socket. An empty own path stands for a fresh
    /// one.
    explicit CmdIssuer(HUI* owner, std::string peer = "/tmp/kvrcmdm.soc",
                       const std::string& ownPath = {});
    CmdIssuer(const CmdIssuer&) = delete;
    CmdIssuer& operator=(const CmdIssuer&) = delete;
    /// Waits for a callback that runs.
    virtual ~CmdIssuer();

    /// Sends a request and waits for its result: 0 or what the service answers, -1080 when it
    /// cannot be reached, -1022 when it is silent for a minute. While a Connect waits, the owner's
    /// answers and its cancel go to the service.
    int Put(const Message& request);
    /// Answers the number of bytes sent, which is less than the message has when that failed.
    int Send(const Message& message);
    /// Waits for a message of one of these types and answers its type, or -1022.
    int WaitFor(const std::set<int>& types);

    /// Takes the oldest reply from the queue. False when there is none.
    bool Get(Reply& reply);
    void Clear();
};

}  // namespace UserInterface
