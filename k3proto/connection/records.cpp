#include "k3proto/connection/records.h"

#include <cstring>
#include <utility>

namespace K3Proto {

bool RecordReader::received(std::size_t length,
                            const std::function<void(std::span<const std::span<char>>)>& deliver) {
    length_ += length;
    std::span rest(buffer_.get(), length_);
    std::array<std::span<char>, atOnce> frames;
    std::size_t count = 0;
    bool valid = true;
    while (rest.size() >= sizeof(RecordHeader)) {
        // Gateways may write anything into the second byte.
        const auto byte = [&](int index) { return static_cast<std::uint8_t>(rest[index]); };
        const std::size_t frame = byte(2) | byte(3) << 8;
        valid = byte(0) == recordHeader(0)[0] && frame > 0;
        if (!valid || rest.size() < sizeof(RecordHeader) + frame) break;
        frames[count++] = rest.subspan(sizeof(RecordHeader), frame);
        rest = rest.subspan(sizeof(RecordHeader) + frame);
        if (count == atOnce) deliver({frames.data(), std::exchange(count, 0)});
    }
    if (count > 0) deliver({frames.data(), count});
    std::memmove(buffer_.get(), rest.data(), rest.size());
    length_ = rest.size();
    return valid;
}

}  // namespace K3Proto
