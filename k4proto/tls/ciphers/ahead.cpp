#include "k4proto/tls/ciphers/ahead.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace tls {
namespace {

/// More gain nothing, and may all be in vain: a server can make each record differ in type from the
/// one before.
constexpr std::size_t atOnce = 32;

// OpenSSL calls the ciphers without a word about the connection.
constinit thread_local Ahead* latest = nullptr;

bool equal(Bytes a, Bytes b) {
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size()) == 0;
}

/// To the number of the next record.
void countOn(Ahead::Header& header) {
    std::uint64_t number;
    std::memcpy(&number, header.data(), sizeof number);
    number = __builtin_bswap64(__builtin_bswap64(number) + 1);
    std::memcpy(header.data(), &number, sizeof number);
}

}  // namespace

Ahead::Ahead(State state, std::vector<Bytes> records) : outer_(std::exchange(latest, this)) {
    (state == plain ? contents_ : sealed_) = std::move(records);
}

Ahead::~Ahead() {
    latest = outer_;
}

Ahead* Ahead::current() {
    return latest;
}

Bytes Ahead::open(const Opener& opener, std::uint64_t number, Bytes record) {
    if (opened_.empty() && sealed_.size() > 1 && equal(sealed_.front(), record))
        openAll(opener, number);
    const std::uint64_t place = number - firstOpened_;
    if (place >= std::min(sealed_.size(), contents_.size()) || openedWith_ != opener.key ||
        !equal(sealed_[place], record))
        return {};
    return {contents_[place].data(), record.size()};
}

void Ahead::openAll(const Opener& opener, std::uint64_t number) {
    openedWith_ = opener.key;
    firstOpened_ = number;
    std::size_t length = 0;
    for (const Bytes record : sealed_) length += record.size();
    opened_.resize(length);
    std::uint8_t* to = opened_.data();
    for (const Bytes record : sealed_) {
        if (record.size() < opener.macLength || !opener.decrypt(number++, record, to)) break;
        contents_.emplace_back(to, record.size() - opener.macLength);
        to += record.size();
    }
}

std::optional<twc::MacValue> Ahead::macOf(const Keys& keys, const Header& header, Bytes content) {
    const auto isMade = [&] {
        const std::size_t place = next_ - first_;
        return place < messages_.size() && key_ == keys.key &&
               equal(messages_[place].first(header.size()), header) &&
               equal(messages_[place].subspan(header.size()), content);
    };
    if (!isMade()) {
        if (next_ == contents_.size() || !equal(contents_[next_], content)) return {};
        make(keys, header);
        if (!isMade()) return {};
    }
    return macs_[next_++ - first_];
}

void Ahead::make(const Keys& keys, Header header) {
    const auto rest = std::span(contents_).subspan(next_);
    const auto together = rest.first(std::min<std::uint64_t>({rest.size(), keys.lasts, atOnce}));
    messages_.clear();
    if (together.size() == 1) return;  // alone, it needs no copy
    std::size_t length = 0;
    for (const Bytes content : together) length += header.size() + content.size();
    bytes_.resize(length);
    std::uint8_t* to = bytes_.data();
    for (const Bytes content : together) {
        header[11] = static_cast<std::uint8_t>(content.size() >> 8);
        header[12] = static_cast<std::uint8_t>(content.size());
        messages_.emplace_back(to, header.size() + content.size());
        // std::ranges::copy would go byte by byte.
        to = std::copy(header.begin(), header.end(), to);
        to = std::copy(content.begin(), content.end(), to);
        countOn(header);
    }
    key_ = keys.key;
    first_ = next_;
    macs_.resize(messages_.size());
    twc::makeMacs(keys.blockLength, keys.key, messages_, macs_.data());
}

}  // namespace tls
