// How the profile store's elements are made, and how the fields of records become their texts and
// back.
//
// Each kind of record has one function that lists its elements with their fields. Reading, writing
// and merging all go through that list.
#pragma once

#include <climits>
#include <span>
#include <stdexcept>
#include <string>
#include <variant>

#include "core/config/records.h"
#include "core/config/xml.h"

namespace kvr::store {

/// Something cannot be stored. Nothing was.
struct Refusal : std::runtime_error {
    explicit Refusal(int code);
    int code;
};

/// An element with a text. The only way to put a value into the store: a "<" in it would forge
/// elements.
XMLTag leaf(const char* element, const std::string& text);
XMLTag leaf(const char* element, const std::string& text, int refusalCode);

/// The first section of that name, appended when there is none.
XMLTag& section(XMLTag& root, const char* name);

/// Secrets are encrypted and in Base64.
std::string encrypted(const KvrSecContainer& secret);
/// False when the secret cannot be decrypted. A text without a single byte of Base64 gives an empty
/// one.
bool decrypt(const std::string& text, KvrSecContainer& secret);

/// An IPv4 address, written in dotted decimal.
struct IpAddress {
    std::uint32_t* number;
    std::uint32_t& operator*() const { return *number; }
};

/// A field inside a record; its type says how it is written.
using FieldRef =
    std::variant<std::string*, std::uint16_t*, std::uint32_t*, IpAddress, ServerAddress*,
                 bool*,        // "TCP" or "UDP"
                 KvrPasswd*>;  // encrypted; empty when there is none

/// The numbers that are read; others are passed over.
struct Range {
    int min = INT_MIN, max = INT_MAX;
};

/// A field of a record and its element.
struct Field {
    const char* element;
    FieldRef value;
    Range range = {};
};

std::string print(FieldRef value);
/// False, and the field unchanged, when it does not take the text.
bool parse(const std::string& text, const Field& field);
void copy(FieldRef from, FieldRef to);

/// Fills fields from the texts that an element has for them.
void read(const XMLTag& tag, std::span<const Field> fields);
void write(XMLTag& tag, std::span<const Field> fields);

}  // namespace kvr::store
