// Reading a model's rows anew. Between the commands of one save the user can do anything, and the
// service can tell of changes, so what still works on the rows holds the reading back.
#pragma once

#include <functional>
#include <utility>

#include "gui/shared/guarded.h"

class Refresher {
public:
    class Hold {
    public:
        explicit Hold(Refresher& refresher) : refresher_(refresher) { ++refresher_.holds_; }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
        /// Makes up for what was missed, with the last one.
        ~Hold() {
            if (--refresher_.holds_ == 0 && std::exchange(refresher_.missed_, false)) refresher_();
        }

    private:
        Refresher& refresher_;
    };

    /// When `read` throws, the rows stay as they are.
    Refresher(const char* model, std::function<void()> read)
        : model_(model), read_(std::move(read)) {}

    /// Now, or as soon as nothing holds it back. Does nothing when the reading itself calls it.
    void operator()() {
        if (reading_) return;
        if (holds_ > 0) {
            missed_ = true;
            return;
        }
        reading_ = true;
        guarded(model_, read_);
        reading_ = false;
    }

private:
    const char* const model_;
    const std::function<void()> read_;
    int holds_ = 0;
    bool missed_ = false;
    bool reading_ = false;
};
