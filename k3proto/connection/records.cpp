#include "k3proto/connection/records.h"

#include <cstring>

namespace K3Proto {

bool RecordReader::received(std::size_t length,
                            const std::function<void(std::string_view)>& deliver) {
    length_ += length;
    std::string_view rest(buffer_.get(), length_);
    while (rest.size() >= sizeof(RecordHeader)) {
        // Gateways may write anything into the second byte.
        const auto byte = [&](int index) { return static_cast<std::uint8_t>(rest[index]); };
        const std::size_t frame = byte(2) | byte(3) << 8;
        if (byte(0) != recordHeader(0)[0] || frame == 0) return false;
        if (rest.size() < sizeof(RecordHeader) + frame) break;
        deliver(rest.substr(sizeof(RecordHeader), frame));
        rest.remove_prefix(sizeof(RecordHeader) + frame);
    }
    std::memmove(buffer_.get(), rest.data(), rest.size());
    length_ = rest.size();
    return true;
}

}  // namespace K3Proto
