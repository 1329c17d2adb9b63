// Bytes on their way from a socket to TLS: several records at once have their MACs made side by
// side.
#pragma once

#include <openssl/bio.h>

#include <algorithm>
#include <vector>

#include "k4proto/tls/ciphers/ahead.h"

namespace tls {

class Incoming {
public:
    /// Where the socket's next bytes belong. Never empty.
    std::span<std::uint8_t> room() { return std::span(bytes_).subspan(waiting_); }

    /// Gives TLS the whole records that have come; `take` then takes from it what it makes of them.
    void give(std::size_t arrived, BIO* tls, auto take) {
        const Bytes all = std::span(bytes_).first(waiting_ + arrived);
        std::vector<Bytes> records;
        Bytes rest = all;
        while (rest.size() >= header && rest.size() - header >= lengthOf(rest)) {
            records.push_back(rest.subspan(header, lengthOf(rest)));
            rest = rest.subspan(header + lengthOf(rest));
        }
        if (!mayBecomeRecord(rest)) rest = {};  // TLS has to say so, and at once
        BIO_write(tls, all.data(), static_cast<int>(all.size() - rest.size()));
        {
            const Ahead ahead(Ahead::sealed, std::move(records));
            take();
        }
        waiting_ = rest.size();
        std::copy(rest.begin(), rest.end(), bytes_.begin());
    }

private:
    static constexpr std::size_t header = 5, longest = 16384 + 2048;

    static std::size_t lengthOf(Bytes record) { return record[3] << 8 | record[4]; }
    static bool mayBecomeRecord(Bytes start) {
        return start.size() < header || (start[1] == 3 && lengthOf(start) <= longest);
    }

    std::vector<std::uint8_t> bytes_ = std::vector<std::uint8_t>(16 * (header + longest));
    std::size_t waiting_ = 0;  // the start of a record
};

}  // namespace tls
