// Whose files its holder works on.
#pragma once

#include <string>

#include "common/api.h"

class KVR_API Context {
public:
    Context();  // the process's real user, whose file tree is set up on the way
    ~Context() = default;

    std::string username;
};

/// A context that belongs to somebody else.
class PContext {
public:
    PContext(Context* context = nullptr) : context_(context) {}
    Context* operator->() const { return context_; }
    operator Context*() const { return context_; }

private:
    Context* context_;
};
