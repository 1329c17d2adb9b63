#include "gui/shared/questions.h"

#include <QThread>
#include <algorithm>
#include <utility>

#include "gui/shared/eventloop.h"

namespace {

thread_local std::shared_ptr<Questions::Errand> currentErrand;

}  // namespace

Questions::For::For(std::shared_ptr<Errand> errand)
    : before_(std::exchange(currentErrand, std::move(errand))) {}

Questions::For::~For() {
    currentErrand = std::move(before_);
}

Questions::Answer Questions::wait(std::size_t kind, Show show) {
    if (QThread::currentThread() != thread()) {
        const std::shared_ptr<Question> question = enqueue(kind, std::move(show));
        std::unique_lock lock(mutex_);
        settled_.wait(lock, [&] { return question->over; });
        return std::move(question->answer);
    }

    // A question inside another would hold up the answer to the outer one.
    if (std::exchange(guiAsks_, true)) return {};
    EventLoop loop;
    const std::shared_ptr<Question> question = enqueue(kind, std::move(show), &loop);
    loop.exec();
    guiAsks_ = false;
    // When the application quits, all event loops end, with or without an answer.
    refuseIf([&](const Question& other) { return &other == question.get(); });
    const std::lock_guard lock(mutex_);
    question->loop = nullptr;
    return std::move(question->answer);
}

std::shared_ptr<Questions::Question> Questions::enqueue(std::size_t kind, Show show,
                                                        QEventLoop* loop) {
    const auto question =
        std::make_shared<Question>(Question{kind, std::move(show), currentErrand, loop});
    const std::lock_guard lock(mutex_);
    line_.push_back(question);
    if (closed_ || (question->errand && question->errand->over_))
        settle(std::prev(line_.end()), {});
    else
        advance();
    return question;
}

bool Questions::isPending(std::initializer_list<std::size_t> kinds) const {
    const std::lock_guard lock(mutex_);
    return std::ranges::any_of(line_, [&](const std::shared_ptr<Question>& question) {
        return std::ranges::find(kinds, question->kind) != kinds.end();
    });
}

bool Questions::run(const std::function<void()>& dialog) {
    return ask<answer::Closed>([&] {
               dialog();
               answer(answer::Closed{});
           })
        .has_value();
}

bool Questions::finish(std::size_t kind, Answer given) {
    const std::lock_guard lock(mutex_);
    if (!shown_ || line_.front()->kind != kind) return false;
    settle(line_.begin(), std::move(given));
    return true;
}

void Questions::dismiss(int number) {
    const std::lock_guard lock(mutex_);
    if (shown_ && number_ == number) settle(line_.begin(), {});
}

int Questions::open() const {
    const std::lock_guard lock(mutex_);
    return shown_ ? number_ : 0;
}

void Questions::end(Errand& errand) {
    errand.over_ = true;
    refuseIf([&](const Question& question) { return question.errand.get() == &errand; });
}

void Questions::close() {
    {
        const std::lock_guard lock(mutex_);
        closed_ = true;
    }
    refuseIf([](const Question&) { return true; });
}

bool Questions::isClosed() const {
    const std::lock_guard lock(mutex_);
    return closed_;
}

void Questions::refuseIf(const std::function<bool(const Question&)>& which) {
    const std::lock_guard lock(mutex_);
    for (auto next = line_.begin(); next != line_.end();) {
        const auto place = next++;
        if (which(**place)) settle(place, {});
    }
}

/// With the mutex held.
void Questions::settle(Line::iterator place, Answer given) {
    const std::shared_ptr<Question> question = *place;
    if (place == line_.begin()) shown_ = false;
    line_.erase(place);
    question->answer = std::move(given);
    question->over = true;
    settled_.notify_all();
    if (question->loop) QMetaObject::invokeMethod(question->loop, "quit", Qt::QueuedConnection);
    advance();
}

/// Lets the next question have its turn, once the GUI thread is done with what it does now: the
/// dialog of the last one closes first.
void Questions::advance() {
    const auto next = [this] {
        std::unique_lock lock(mutex_);
        std::shared_ptr<Question> question;
        if (!shown_ && !line_.empty()) {
            shown_ = true;
            ++number_;
            question = line_.front();
        }
        const int open = shown_ ? number_ : 0;
        const bool changed = std::exchange(announced_, open) != open;
        lock.unlock();
        if (changed) emit openChanged(open);
        if (question) question->show();
    };
    QMetaObject::invokeMethod(this, next, Qt::QueuedConnection);
}
