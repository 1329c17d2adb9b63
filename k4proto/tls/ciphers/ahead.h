// MACs of several records, made side by side.
//
// Within a record each block waits for the one before, and TLS asks for the MAC of one record after
// the other. Whoever has several records at hand shows them here first. Their MACs are then made
// together when TLS asks for the first, and the others are ready when it comes to them.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "gostcrypt/crypto/cipher/macs.h"
#include "k4proto/tls/ciphers/suites.h"

namespace tls {

using Bytes = std::span<const std::uint8_t>;

/// The records that this thread gives to TLS while the object lives. Those that TLS treats in
/// another way, or not at all, only cost time.
class Ahead {
public:
    enum State { plain, sealed };  // contents to be sent, or records as they came

    Ahead(State state, std::vector<Bytes> records);
    Ahead(const Ahead&) = delete;
    Ahead& operator=(const Ahead&) = delete;
    ~Ahead();
    /// This thread's, or null.
    static Ahead* current();

    // For the cipher that opens what was received.

    /// Whether this is the first of them, and none has been opened.
    bool isSealed(Bytes record) const;
    using Decrypt = std::function<bool(std::size_t place, Bytes record, std::uint8_t* to)>;
    void open(std::size_t macLength, const Decrypt& decrypt);

    // For MACs.

    /// What a MAC covers before the content: the record's number, type, version and length.
    using Header = std::array<std::uint8_t, 13>;
    struct Keys {
        std::uint32_t blockLength;
        const Key& key;
        std::uint64_t lasts;  // for so many records from this one on
    };
    /// The MAC of exactly these bytes under this key. None: it has to be made alone.
    std::optional<twc::MacValue> macOf(const Keys& keys, const Header& header, Bytes content);

private:
    void make(const Keys& keys, Header header);

    std::vector<Bytes> sealed_, contents_;
    std::vector<std::uint8_t> opened_;  // contents of the sealed ones
    std::size_t next_ = 0;              // of the contents, that TLS has not come to

    // What the MACs were made from, so that they count for nothing else.
    Key key_;
    std::vector<std::uint8_t> bytes_;
    std::vector<Bytes> messages_;  // from the first one made
    std::vector<twc::MacValue> macs_;
    std::size_t first_ = 0;  // the place of its content

    Ahead* const outer_;
};

}  // namespace tls
