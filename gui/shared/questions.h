// The questions to the user: one at a time, each with an answer of its own.
//
// Any thread may ask. The question waits in line for its turn; then the GUI thread shows it, which
// is to say that it emits the signal for which the screens open a dialog. The next answer of the
// expected kind ends it, and so does everything that counts as a refusal. Answers that fit no open
// question go nowhere.
#pragma once

#include <QObject>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <initializer_list>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <variant>

#include "core/secrets/kvr_mask_scontainer.h"

class QEventLoop;

/// What the user can answer.
namespace answer {

struct Text {  // typed into a dialog: a password, a PIN, a name
    KvrSecContainer value;
    bool storePassword, storePin;  // what the user has ticked
};
struct Consent {  // to a confirmation; for a message, that it has been read
    bool given;
};
struct YesNo {
    bool yes;
};
struct Touch {  // of the iButton reader
    bool ready;
};
struct Entropy {
    std::optional<KvrSecContainer> seed;  // none: it could not be collected
};
struct Storage {  // for a private key
    std::string path;
    KvrSecContainer pin;
    int type;
};
struct Administrator {
    std::string user;
    KvrSecContainer password;
};
struct RootCertificate {
    int index;  // in its store, or -1
};
struct KeyBinding {  // the private key that belongs to an imported certificate
    std::string storagePath = {};
    KvrSecContainer storagePin = {};
    int storageType = 0;
    int keyIndex = -1;  // none
    std::string keyName = {};
    int rasVersion = 0;
};
// These three go to the service on their own way; here they only end the question.
struct TlsCertificate {};
struct ProxyCredentials {};
struct ConfigUpdate {};
/// Of a dialog that runs its own event loop.
struct Closed {};

}  // namespace answer

class Questions : public QObject {
    Q_OBJECT

public:
    using Show = std::function<void()>;
    using Answer =
        std::variant<std::monostate, answer::Text, answer::Consent, answer::YesNo, answer::Touch,
                     answer::Entropy, answer::Storage, answer::Administrator,
                     answer::RootCertificate, answer::KeyBinding, answer::TlsCertificate,
                     answer::ProxyCredentials, answer::ConfigUpdate, answer::Closed>;

    /// What questions are asked for, such as one connection. Once it is over, all of them are
    /// refused, also those that come later.
    class Errand {
        friend class Questions;
        std::atomic<bool> over_ = false;
    };

    /// While this lives, what the thread asks belongs to the errand.
    class For {
    public:
        explicit For(std::shared_ptr<Errand> errand);
        For(const For&) = delete;
        For& operator=(const For&) = delete;
        ~For();

    private:
        std::shared_ptr<Errand> before_;
    };

    /// The thread that creates it is the one that shows the questions.
    Questions() = default;

    /// Asks and waits; no answer means refused. The GUI thread handles its events meanwhile; while
    /// it already waits for an answer, another question of its own is refused.
    template <typename Kind>
    std::optional<Kind> ask(Show show) {
        Answer answer = wait(kind<Kind>, std::move(show));
        if (Kind* given = std::get_if<Kind>(&answer)) return std::move(*given);
        return {};
    }

    /// Asks without waiting.
    template <typename Kind>
    void post(Show show) {
        enqueue(kind<Kind>, std::move(show));
    }

    /// Whether a question of one of these kinds is open or in line.
    template <typename... Kinds>
    bool pending() const {
        return isPending({kind<Kinds>...});
    }

    /// Refuses what is asked for the errand, from now on.
    void end(Errand& errand);
    /// Refuses everything, from now on: the program ends.
    void close();
    bool isClosed() const;

    // For the GUI thread

    /// Runs a dialog that has its own event loop, such as the one for files, when its turn comes.
    /// False: refused.
    bool run(const std::function<void()>& dialog);

    /// False: the open question expects another kind of answer, or there is none.
    template <typename Kind>
    bool answer(Kind given) {
        return finish(kind<Kind>, std::move(given));
    }
    template <typename Kind>
    bool refuse() {
        return finish(kind<Kind>, {});
    }
    /// The dialog of that question has closed: unless it was answered, it is refused.
    void dismiss(int number);

    /// The number of the open question, or 0. They count up.
    int open() const;

signals:
    /// A dialog whose question is no longer the open one has to go.
    void openChanged(int number);

private:
    struct Question {
        std::size_t kind;
        Show show;
        std::shared_ptr<Errand> errand;
        QEventLoop* loop;  // of the GUI thread when that asks, else null
        bool over = false;
        Answer answer = {};
    };
    using Line = std::list<std::shared_ptr<Question>>;

    template <typename Kind, typename... Kinds>
    static constexpr std::size_t place(const std::variant<Kinds...>*) {
        std::size_t before = 0;
        (void)((!std::is_same_v<Kind, Kinds> && ++before) && ...);
        return before;
    }
    template <typename Kind>
    static constexpr std::size_t kind = place<Kind>(static_cast<const Answer*>(nullptr));

    Answer wait(std::size_t kind, Show show);
    std::shared_ptr<Question> enqueue(std::size_t kind, Show show, QEventLoop* loop = nullptr);
    bool isPending(std::initializer_list<std::size_t> kinds) const;
    bool finish(std::size_t kind, Answer given);
    void refuseIf(const std::function<bool(const Question&)>& which);
    void settle(Line::iterator place, Answer given);
    void advance();

    mutable std::mutex mutex_;
    std::condition_variable settled_;
    Line line_;
    bool shown_ = false;  // the first in line
    int number_ = 0;      // of the last one shown
    int announced_ = 0;   // what openChanged has told
    bool closed_ = false;
    bool guiAsks_ = false;
};
