#include "core/hub/parameters.h"

#include <algorithm>
#include <ranges>

namespace UserInterface {

namespace {

template <typename List>
auto first(List& list, ParameterType id) {
    return std::ranges::find(list, id, [](const auto& entry) { return entry.id; });
}

template <typename Entry, typename Value>
void set(std::list<Entry>& list, ParameterType id, const Value& value) {
    Entry fresh{id, value};
    const auto entry = first(list, id);
    if (entry == list.end())
        list.push_back(fresh);
    else
        std::swap(entry->value, fresh.value);  // the old one is wiped
}

template <typename Range, typename Value>
const Value& valueIn(Range&& range, ParameterType id, const Value& otherwise) {
    const auto entry = first(range, id);
    return entry == std::ranges::end(range) ? otherwise : entry->value;
}

const std::string nothing;

}  // namespace

void ParameterBag::setParam(ParameterType id, const std::string& value) {
    set(strings, id, value);
}

void ParameterBag::setParam(ParameterType id, std::int32_t value) {
    set(numbers, id, value);
}

void ParameterBag::delParam(ParameterType id) {
    strings.remove_if([&](const auto& entry) { return entry.id == id; });
    numbers.remove_if([&](const auto& entry) { return entry.id == id; });
}

bool ParameterBag::isParamExists(ParameterType id) const {
    return first(strings, id) != strings.end() || first(numbers, id) != numbers.end();
}

const std::string& ParameterBag::getStrValue(ParameterType id) const {
    return valueIn(strings, id, nothing);
}

std::int32_t ParameterBag::getIntValue(ParameterType id, std::int32_t otherwise) const {
    return valueIn(numbers, id, otherwise);
}

bool ParameterBag::isParamEqual(ParameterType id, std::int32_t value) const {
    return std::ranges::any_of(
        numbers, [&](const auto& entry) { return entry.id == id && entry.value == value; });
}

const std::string& ParameterBag::lastStrValue(ParameterType id) const {
    return valueIn(strings | std::views::reverse, id, nothing);
}

std::int32_t ParameterBag::lastIntValue(ParameterType id, std::int32_t otherwise) const {
    return valueIn(numbers | std::views::reverse, id, otherwise);
}

}  // namespace UserInterface
