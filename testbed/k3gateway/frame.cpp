#include "testbed/k3gateway/frame.h"

#include <algorithm>
#include <cstring>
#include <set>

namespace k3gateway {
namespace {

std::string highestFirst(std::uint64_t number, std::size_t bytes) {
    std::string out = store(number).substr(0, bytes);
    std::ranges::reverse(out);
    return out;
}

}  // namespace

FrameCipher::FrameCipher(std::string_view key, std::string_view start, std::string_view table,
                         std::string_view mixKey)
    : cipher_(table, key), mixer_(cipher_.with(mixKey)), start_(load(start)) {
    // Encrypted again and again until no piece stands twice in its row. The first block comes back
    // with every second try, so that waiting for another one may have no end.
    std::string bytes(sizeof pieces_, '\0');
    for (int tries = 0; tries < 100 && !usable_; ++tries) {
        bytes = cipher_.encryptFeedback(start_, bytes);
        std::memcpy(&pieces_, bytes.data(), bytes.size());
        usable_ = std::ranges::all_of(pieces_, [](const auto& row) {
            return std::set(row.begin(), row.end()).size() == row.size();
        });
    }
}

/// Every frame has a key of its own. Each byte of the encrypted counter chooses 4 bytes of it.
Gost89 FrameCipher::frameCipher(std::uint64_t counter) const {
    const std::string choice = store(mixer_.encrypt(load(highestFirst(counter, 8))));
    std::string key;
    for (std::size_t i = 0; i < choice.size(); ++i) {
        const auto byte = static_cast<std::uint8_t>(choice[i]);
        key += highestFirst(pieces_[2 * i][byte >> 4], 2);
        key += highestFirst(pieces_[2 * i + 1][byte & 0xF], 2);
    }
    return cipher_.with(cipher_.decryptBlocks(key));
}

std::string FrameCipher::encrypt(std::string_view packet) {
    const std::string counter = highestFirst(++counter_, 8);
    const Gost89 cipher = frameCipher(counter_);
    return cipher.encryptFeedback(start_, packet) + counter +
           store(cipher.mac(std::string(packet) + counter));
}

std::optional<std::string> FrameCipher::decrypt(std::string_view frame) {
    if (frame.size() <= 16) return {};
    const std::string_view encrypted = frame.substr(0, frame.size() - 16),
                           counterBytes = frame.substr(encrypted.size(), 8);
    const std::uint64_t counter = __builtin_bswap64(load(counterBytes));
    if (counter <= counter_ && (counter_ - counter >= seen_.size() || seen_[counter_ - counter]))
        return {};
    const Gost89 cipher = frameCipher(counter);
    const std::string packet = cipher.decryptFeedback(start_, encrypted);
    if (store(cipher.mac(packet + std::string(counterBytes))) != frame.substr(frame.size() - 8))
        return {};
    if (counter > counter_) {
        seen_ <<= std::min<std::uint64_t>(counter - counter_, seen_.size());
        counter_ = counter;
    }
    seen_.set(counter_ - counter);
    return packet;
}

}  // namespace k3gateway
