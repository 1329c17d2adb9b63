#include "common/json.h"

#include <sstream>
#include <string>

namespace kvr {
namespace {

struct TooMuch final : nlohmann::json::exception {
    explicit TooMuch(const char* text) : exception(0, text) {}
};

/// Whether brackets are nested deeper than allowed before the text ends, or stops to be JSON.
bool isTooDeep(std::span<const char> text) {
    std::size_t level = 0;
    bool quoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        switch (text[i]) {
            case '"':
                quoted = !quoted;
                break;
            case '\\':
                ++i;  // a quotation mark behind it is part of the text
                break;
            case '[':
            case '{':
                if (!quoted && ++level > jsonLevels) return true;
                break;
            case ']':
            case '}':
                if (!quoted && level > 0) --level;
                break;
        }
    }
    return false;
}

void checkSize(std::span<const char> text) {
    if (text.size() > jsonSize) throw TooMuch("JSON of more than 16 MB");
    if (isTooDeep(text)) throw TooMuch("JSON of more than 64 levels");
}

}  // namespace

nlohmann::json parseJson(std::span<const char> text) {
    checkSize(text);
    return nlohmann::json::parse(text);
}

nlohmann::json parseFirstJson(std::span<const char> text) {
    checkSize(text);
    nlohmann::json value;
    std::istringstream(std::string(text.data(), text.size())) >> value;
    return value;
}

}  // namespace kvr
