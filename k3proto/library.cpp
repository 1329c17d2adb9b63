#include "k3proto/library.h"

#include <exception>

#include "k3crypto/log.h"
#include "k3crypto/system.h"

namespace K3Proto {
namespace {

constinit PlatformSetup lastSetup;

bool readKeys() {
    try {
        [[maybe_unused]] static const bool once = [] {
            System::setSharedKeys(readSharedKeys());
            return true;
        }();
        return true;
    } catch (const std::exception& error) {
        Log::err("K3Proto::initialize: %s", error.what());
        return false;
    }
}

}  // namespace

bool initialize() {
    return readKeys() && System::initialize();
}

bool initialize(const PlatformSetup& setup) {
    lastSetup = setup;
    return initialize();
}

void deinitialize() {
    System::deinitialize();
}

const PlatformSetup& platformSetup() {
    return lastSetup;
}

}  // namespace K3Proto
