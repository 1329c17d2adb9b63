// Ends another thread's wait in poll().
#pragma once

#include <sys/eventfd.h>
#include <unistd.h>

#include <cstdint>

#include "common/require.h"

namespace K3Proto {

class Wakeup {
public:
    // Without EFD_NONBLOCK, clear() would block when no call() came before it.
    Wakeup() : descriptor_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
        KVR_REQUIRE(descriptor_ >= 0, "no event descriptor");
    }
    Wakeup(const Wakeup&) = delete;
    Wakeup& operator=(const Wakeup&) = delete;
    ~Wakeup() { close(descriptor_); }

    /// Readable from call() until clear().
    int descriptor() const { return descriptor_; }
    // Adds one to the counter of the descriptor, so calls before a clear() add up and none has to
    // wait for the reader.
    void call() {
        const std::uint64_t one = 1;
        [[maybe_unused]] const auto written = write(descriptor_, &one, sizeof one);
    }
    // One read takes the whole counter and sets it to zero: three calls need one clear().
    void clear() {
        std::uint64_t calls;
        [[maybe_unused]] const auto count = read(descriptor_, &calls, sizeof calls);
    }

private:
    const int descriptor_;
};

}  // namespace K3Proto
