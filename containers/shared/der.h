// ASN.1 DER for code that builds elements from their parts and reads what others wrote.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

namespace der {

using Bytes = std::vector<std::uint8_t>;
using View = std::span<const std::uint8_t>;

enum Tag : std::uint8_t {
    Integer = 0x02,
    BitString = 0x03,
    OctetString = 0x04,
    ObjectIdentifier = 0x06,
    Utf8String = 0x0C,
    Sequence = 0x30,
    Set = 0x31,
};
/// The tag [number] of a constructed element.
constexpr std::uint8_t context(std::uint8_t number) {
    return 0xA0 | number;
}

Bytes element(std::uint8_t tag, std::initializer_list<View> content);

/// Thrown for an element that is missing, is another one, or reaches beyond what surrounds it.
struct Malformed {};

/// What an operation answers, or `otherwise` for malformed elements.
template <typename Result>
Result valueOr(Result otherwise, auto&& operation) {
    try {
        return operation();
    } catch (const Malformed&) {
        return otherwise;
    }
}

/// The bytes of the element that begins here, as many as it announces; none for null. As with
/// strchr, those who may write to them still may.
std::span<std::uint8_t> elementAt(const std::uint8_t* element);

struct Element {
    std::uint8_t tag;
    std::span<std::uint8_t> whole, content;
};

/// Reads elements that lie side by side, none of which can reach beyond the given bytes.
class Reader {
public:
    explicit Reader(std::span<std::uint8_t> bytes) : rest_(bytes) {}

    bool atEnd() const { return rest_.empty(); }
    Element next();
    /// The next element, which has this tag.
    Element take(std::uint8_t tag);
    /// The elements inside it.
    Reader enter(std::uint8_t tag) { return Reader(take(tag).content); }
    /// An octet string of this size.
    std::span<std::uint8_t> octets(std::size_t size);
    /// An integer that begins with this byte, as versions do.
    void version(std::uint8_t number);

private:
    std::span<std::uint8_t> rest_;
};

}  // namespace der
