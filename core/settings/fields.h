// How the records of the settings files become JSON objects and back.
//
// Each record has one list of its fields. They are read in the order of that list, which matters
// when a member of the wrong type ends the reading.
#pragma once

#include <cstdint>
#include <list>
#include <nlohmann/json.hpp>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <variant>

#include "core/settings/isettings.h"

namespace settings {

/// A field that the file holds as a text of another form.
template <typename Record>
struct Coded {
    std::string (*encode)(const Record& record);
    void (*decode)(Record& record, const std::string* text);  // null: the file has none
};

enum Age { Original, Newer };  // the older records do not have the newer fields

template <typename Record>
struct Field {
    const char* key;
    std::variant<int Record::*, std::uint16_t Record::*, std::uint32_t Record::*,
                 std::uint64_t Record::*, bool Record::*, std::string Record::*, Coded<Record>>
        value;
    Age age = Original;
};

template <typename Record>
void readFields(const nlohmann::json& object, Record& record, Age upTo = Newer) {
    for (const Field<Record>& field : Record::fields()) {
        const auto read = [&](auto value) {
            if constexpr (std::is_member_pointer_v<decltype(value)>) {
                unjson(object, field.key, record.*value);
            } else {
                std::string text;
                value.decode(record, unjson(object, field.key, text) ? &text : nullptr);
            }
        };
        if (field.age <= upTo) std::visit(read, field.value);
    }
}

template <typename Record>
nlohmann::json writeFields(const Record& record, Age upTo = Newer) {
    nlohmann::json object = nlohmann::json::object();
    for (const Field<Record>& field : Record::fields()) {
        const auto write = [&](auto value) {
            if constexpr (std::is_member_pointer_v<decltype(value)>)
                object[field.key] = record.*value;
            else
                object[field.key] = value.encode(record);
        };
        if (field.age <= upTo) std::visit(write, field.value);
    }
    return object;
}

/// Nobody has as many. Records take hundreds of times the room of the shortest text, "{}".
inline constexpr std::size_t mostRecords = 10'000;

/// Appends a record for each element. Those before a faulty one stay.
template <typename Record>
void readList(const nlohmann::json& elements, std::list<Record>& records) {
    if (elements.size() > mostRecords) throw std::length_error("a list of more than 10000 records");
    for (const nlohmann::json& element : elements) {
        Record record;
        Record::fromJson(element, record);
        records.push_back(std::move(record));
    }
}

template <typename Record>
nlohmann::json writeList(const std::list<Record>& records) {
    nlohmann::json elements = nlohmann::json::array();
    for (const Record& record : records) elements.push_back(Record::toJson(record));
    return elements;
}

}  // namespace settings
