// Programs need not start the library: loading it does.
#include "k4proto/keys/crypto.h"
#include "k4proto/log.h"

namespace k4proto {
namespace {

const struct Loader {
    Loader() { crypto::init(); }
    ~Loader() {
        // Whatever receives the log may be gone already.
        log::close();
        crypto::deinit();
    }
} loader;

}  // namespace
}  // namespace k4proto
