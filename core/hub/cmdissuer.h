// The client of one of the service's sockets: sends requests and receives replies, notices and
// questions.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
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
/// All operations may be called from any thread. Those that wait take turns, so a callback must not
/// wait on its own issuer; it may Send.
class KVR_API CmdIssuer {
public:
    struct Reply {
        std::chrono::steady_clock::time_point time;  // when it came
        Message message;
    };

    /// An empty own path stands for a fresh one. Throws std::runtime_error when there can be no
    /// socket.
    explicit CmdIssuer(HUI* owner, std::string peer = "/tmp/kvrcmdm.soc",
                       const std::string& ownPath = {});
    CmdIssuer(const CmdIssuer&) = delete;
    CmdIssuer& operator=(const CmdIssuer&) = delete;
    virtual ~CmdIssuer();

    /// Ends all requests that wait, at once; later ones fail like those that reach no service.
    /// Waits for a callback that runs.
    void Close();

    /// Sends a request and waits for its result: 0 or what the service answers, serviceUnavailable
    /// when it cannot be reached, timedOut when it is silent for a minute. While a Connect waits,
    /// the owner's answers and its cancel go to the service, and after a cancel 8 seconds of
    /// silence are enough.
    int Put(const Message& request);
    /// Answers the number of bytes sent: less than the message has when that failed.
    int Send(const Message& message);
    /// Waits for a message of one of these types and answers its type, or timedOut.
    int WaitFor(const std::set<int>& types);

    /// For requests that belong together: until it is released, no other thread waits for replies.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> takeTurn();

    /// Takes the oldest reply from the queue. False when there is none.
    bool Get(Reply& reply);
    void Clear();

private:
    int Transmit(const Message& message, const UnixSocket::Patience& goesOn = {});
    bool isCancelled(const Message& request) const;
    int await(Reply& reply, const Message& request);
    std::chrono::milliseconds MaintainConnection(const Message& request);
    void Proc();
    bool Receive(Message& message);
    void Post(Message& message);

    UnixSocket socket;
    const std::string peer;
    std::atomic<HUI*> owner;
    std::recursive_mutex turn;
    std::mutex sendMutex;     // keeps the parts of a message together
    std::mutex repliesMutex;  // guards the next two
    std::list<Reply> replies;
    std::thread::id callback;  // the receiver while a callback runs
    std::condition_variable arrived;
    std::atomic<bool> ending = false;
    std::thread receiver;
};

}  // namespace UserInterface
