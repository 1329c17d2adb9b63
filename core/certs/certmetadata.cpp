#include "core/certs/certmetadata.h"

#include <algorithm>
#include <span>
#include <string>

namespace {

constexpr std::size_t headerSize = 8;  // type and length, little-endian

std::uint32_t readNumber(const unsigned char* bytes) {
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<std::uint32_t>(bytes[3]) << 24;
}

std::string number(std::uint32_t value) {
    std::string bytes;
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
    return bytes;
}

}  // namespace

CertMetadata::CertMetadata(const SecContainer& bytes) {
    std::span rest(bytes.data(), bytes.size());
    while (rest.size() > headerSize) {
        const Type type = readNumber(rest.data());
        const std::size_t length = readNumber(rest.data() + 4);
        rest = rest.subspan(headerSize);
        const auto value = rest.first(std::min(length, rest.size()));
        records.push_back({type, SecContainer(value)});
        rest = rest.subspan(value.size());
    }
}

CertMetadata::operator SecContainer() const {
    std::string bytes;
    for (const auto& [type, value] : records) {
        bytes += number(type) + number(static_cast<std::uint32_t>(value.size()));
        bytes.append(value.begin(), value.end());
    }
    return SecContainer(std::string_view(bytes));
}

SecContainer CertMetadata::getRecordData(Type type) const {
    const auto found = std::ranges::find(records, type, &Record::type);
    return found == records.end() ? SecContainer() : found->value;
}

std::int32_t CertMetadata::toNumber(const SecContainer& value, std::int32_t otherwise) {
    return value.size() == sizeof otherwise ? static_cast<std::int32_t>(readNumber(value.data()))
                                            : otherwise;
}

void CertMetadata::add(Type type, std::string_view value) {
    records.push_back({type, SecContainer(value)});
}

void CertMetadata::add(Type type, std::int32_t value) {
    add(type, std::string_view(number(static_cast<std::uint32_t>(value))));
}

void CertMetadata::addRecordUniquely(const Record& record) {
    if (std::ranges::find(records, record) == records.end()) records.push_back(record);
}
