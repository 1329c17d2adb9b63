/*
 * Builds elements from parts and reads them with bounds checks. Reader::next alone moves a reader
 * forward; take, octets and version add their conditions to it, and Malformed is thrown when one
 * does not hold. elementAt turns a bare address into a range by believing the header, so it comes
 * before the first Reader.
 */
#include "containers/shared/der.h"

#include "containers/shared/asn1.h"

namespace der {

Bytes element(std::uint8_t tag, std::initializer_list<View> content) {
    std::size_t length = 0;
    for (const View part : content) length += part.size();
    // Six bytes hold the longest header. The vector then shrinks to the header really written, and
    // the content goes behind it.
    Bytes out(6 + length);
    out.resize(ASN1_set_header(out.data(), tag, static_cast<std::uint32_t>(length)));
    for (const View part : content) out.insert(out.end(), part.begin(), part.end());
    return out;
}

std::span<std::uint8_t> elementAt(const std::uint8_t* element) {
    if (!element) return {};
    return {const_cast<std::uint8_t*>(element),
            std::size_t{ASN1_header_legth(element)} + ASN1_get_block_length(element)};
}

Element Reader::next() {
    if (rest_.size() < 2) throw Malformed();
    const std::size_t header = ASN1_header_legth(rest_.data());
    // The length octets must lie inside the range before the next line reads them.
    if (header == 0 || header > rest_.size()) throw Malformed();
    const std::size_t length = ASN1_get_block_length(rest_.data());
    // Subtracting cannot wrap here, as the header is known to fit.
    if (length > rest_.size() - header) throw Malformed();
    const auto whole = rest_.first(header + length);
    rest_ = rest_.subspan(whole.size());
    return {whole[0], whole, whole.subspan(header)};
}

Element Reader::take(std::uint8_t tag) {
    const Element element = next();
    if (element.tag != tag) throw Malformed();
    return element;
}

std::span<std::uint8_t> Reader::octets(std::size_t size) {
    const auto content = take(OctetString).content;
    if (content.size() != size) throw Malformed();
    return content;
}

void Reader::version(std::uint8_t number) {
    const auto content = take(Integer).content;
    if (content.empty() || content[0] != number) throw Malformed();
}

}  // namespace der
