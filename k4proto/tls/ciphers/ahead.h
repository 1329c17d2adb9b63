// MACs of several records, made side by side.
//
// Within a record each block waits for the one before, and TLS asks for the MAC of one record after
// the other. Whoever has several records at hand shows them here first. Their MACs are then made
// together when TLS asks for the first, and the others are ready when it comes to them. What was
// received has to be decrypted for that, and is then ready, too.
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

    using Decrypt = std::function<bool(std::uint64_t number, Bytes record, std::uint8_t* to)>;
    struct Opener {
        std::size_t macLength;
        const Key& key;  // of the connection
        Decrypt decrypt;
    };
    /// The content of exactly this record and its MAC, as this key opens them. All are opened with
    /// the first. Empty: it has to be decrypted alone.
    Bytes open(const Opener& opener, std::uint64_t number, Bytes record);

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
    void openAll(const Opener& opener, std::uint64_t number);
    void make(const Keys& keys, Header header);

    std::vector<Bytes> sealed_, contents_;
    std::size_t next_ = 0;  // of the contents, that TLS has not come to

    // What the contents of the sealed ones were made from, so that they count for nothing else.
    Key openedWith_;
    std::uint64_t firstOpened_ = 0;  // its number
    kvr::WipedBytes opened_;         // the contents, each with its MAC behind it

    // What the MACs were made from, so that they count for nothing else.
    Key key_;
    kvr::WipedBytes bytes_;
    std::vector<Bytes> messages_;  // from the first one made
    std::vector<twc::MacValue> macs_;
    std::size_t first_ = 0;  // the place of its content

    Ahead* const outer_;
};

}  // namespace tls
