#include "testbed/service/questions.h"

#include <algorithm>

namespace service {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

std::optional<Questions::Secret> Questions::newKeyPassword(const std::stop_token& stop) {
    static constexpr Question question{Tell::NewKeyPasswordQuestion, Ask::KeyPasswordChanged,
                                       Ask::KeyPasswordStays, 0s};
    return ask(question, profile_ + '\0', stop);
}

std::optional<Questions::Secret> Questions::keyPassword(std::uint32_t attemptsLeft,
                                                        const std::stop_token& stop) {
    static constexpr Question question{Tell::KeyPasswordQuestion, Ask::KeyPassword, Ask::NoPassword,
                                       0s};
    return ask(question, aboutSecret(attemptsLeft), stop);
}

std::optional<Questions::Secret> Questions::userPassword(std::uint32_t attemptsLeft,
                                                         const std::stop_token& stop) {
    static constexpr Question question{Tell::UserPasswordQuestion, Ask::UserPassword,
                                       Ask::NoPassword, 0s};
    return ask(question, aboutSecret(attemptsLeft), stop);
}

std::optional<Questions::Secret> Questions::oneTimePassword(const std::stop_token& stop) {
    static constexpr Question question{Tell::OneTimePasswordQuestion, Ask::OneTimePassword,
                                       Ask::NoPassword, 120s};
    return ask(question, aboutSecret(1), stop);
}

bool Questions::trustsServer(const std::string& text, const std::stop_token& stop) {
    static constexpr Question question{Tell::TrustQuestion, Ask::TrustServer, Ask::RefuseServer,
                                       60s};
    return ask(question, text, stop).has_value();
}

void Questions::answer(Ask type, Reader content) {
    Answer answer{type, {}};
    using enum Ask;
    if (type == KeyPasswordChanged || type == KeyPassword || type == UserPassword ||
        type == OneTimePassword) {
        const auto secret = content.take(std::max<std::size_t>(content.left(), 1) - 1);
        if (!answer.secret.text.assign(secret.data(), secret.size()))
            throw std::length_error("a secret is too long");
        answer.secret.store = content.number<std::uint8_t>() != 0;
    }
    const std::lock_guard lock(mutex_);
    if (!unanswered_.empty()) unanswered_.pop_front();
    if (!unanswered_.empty()) return;  // it was for one that nobody asks any more
    answer_ = std::move(answer);
    answered_.notify_all();
}

std::optional<Questions::Secret> Questions::ask(const Question& question, const std::string& text,
                                                const std::stop_token& stop) {
    const auto start = steady_clock::now();
    std::unique_lock lock(mutex_);
    answer_.reset();
    // After an attempt that was given up, the user may still have the same one before him.
    if (unanswered_.empty() || unanswered_.back() != std::pair(question.type, text)) {
        unanswered_.emplace_back(question.type, text);
        client_->tell(question.type, text);
    }
    const auto answered = [&] {
        return answer_ && (answer_->type == question.yes || answer_->type == question.no);
    };
    while (!answered_.wait_for(lock, stop, 1s, answered)) {
        const bool late = question.limit > 0s && steady_clock::now() - start > question.limit;
        if (late || stop.stop_requested() || client_->gone()) return {};
        client_->tell(Tell::Alive);  // which finds out whether he still is
    }
    if (answer_->type == question.no) return {};
    return std::move(answer_->secret);
}

std::string Questions::aboutSecret(std::uint32_t attemptsLeft) const {
    const std::uint32_t head[] = {attemptsLeft, static_cast<std::uint32_t>(profile_.size())};
    return std::string(reinterpret_cast<const char*>(head), sizeof head) + profile_;
}

}  // namespace service
