// The thread that makes, ends and watches tunnels, so that the screens never wait for the service.
//
// Requests wait in line, run in their order, and show their state at once. Between them the service
// is asked once a second how all tunnels are; what it says then is the state, unless another
// request has come meanwhile.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "core/hub/parameters.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "gui/app/enums.h"
#include "gui/shared/questions.h"

class Tunnels {
public:
    using State = Enums::ConnectionState;

    /// What it needs of the program.
    struct Program {
        std::string user;  // whose tunnels are shown; others may have some, too

        std::function<int(int command, UserInterface::ParameterBag& bag)> command;
        /// Gives up the command Connect that runs.
        std::function<void()> giveUp;
        /// Of the stored profile whose name begins so.
        std::function<std::string(const std::string& start)> fullName;

        // These are called on any thread, in the order in which things happen, and must not call
        // back.
        std::function<void(State state)> showState;
        std::function<void(int result)> showFailure;
        std::function<void(bool isThere)> showService;
        /// Before the tunnels are looked at.
        std::function<void()> tick;

        std::chrono::milliseconds pause = std::chrono::seconds(1);  // between two looks
    };

    struct Connection {
        std::string profile;
        KvrSecContainer password = {}, pin = {};  // empty: the stored one, or the user is asked
        bool storePassword = false, storePin = false;
        int address = -1;  // which of the profile's; -1: any
    };

    explicit Tunnels(Program program, Questions& questions);
    Tunnels(const Tunnels&) = delete;
    Tunnels& operator=(const Tunnels&) = delete;
    ~Tunnels() { stop(); }

    void start();
    /// Waits for the command that runs: whoever calls this has given up all of them.
    void stop();

    /// The same profile twice in a row counts once.
    void connect(Connection connection);
    void disconnect();
    /// Gives up the last connection asked for, with all its questions, or ends the tunnel. False:
    /// there is neither.
    bool cancel();
    /// A cancel may come just before the command that it is for gets ready. To be called again and
    /// again after cancel(), until it answers false.
    bool insist();

    /// The service asks for what it needs to connect, and doesn't tell its state until it has the
    /// answer: a tunnel that stood is lost.
    void noteQuestion();

    /// Runs in line with the requests.
    void post(std::function<void()> work);

    State state() const;
    std::string profile() const;    // of the current tunnel; empty when free
    session_state session() const;  // the service's last word on it
    /// What the current connection's questions belong to. Null: this program has made none.
    std::shared_ptr<Questions::Errand> errand() const;

private:
    struct Request {
        enum Kind { Connect, Disconnect, Other } kind;
        Connection connection = {};
        std::shared_ptr<Questions::Errand> errand = {};  // of a connection
        bool cancelled = false;
        std::function<void()> work = {};
    };

    /// What became of the last connection.
    struct Failure {
        bool counts = false;
        int shown = 0;  // to the user
    };

    void run();
    void carryOutFirst(std::unique_lock<std::mutex>& lock, Failure& failure);
    int carryOut(const Request& request);
    int make(const Connection& connection);
    void watch(Failure failure);

    // With the mutex held
    std::string connectedProfile() const;
    Request* last();
    void show(State state);
    void enqueue(Request request);

    const Program program_;
    Questions& questions_;

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::list<Request> requests_;
    Request* running_ = nullptr;  // the first of them, or none
    bool stopped_ = false;
    State state_ = Enums::STATE_FREE;
    std::string profile_;
    session_state session_ = {};
    std::shared_ptr<Questions::Errand> errand_;
    bool hasService_ = true;

    std::thread thread_;
};
