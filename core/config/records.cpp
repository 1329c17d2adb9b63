#include "core/config/records.h"

#include <algorithm>
#include <cstring>

ServerAddress& ServerAddress::operator=(std::string_view text) {
    char* end = std::copy_n(text.data(), std::min(text.size(), sizeof bytes), bytes);
    std::fill(end, std::end(bytes), '\0');
    return *this;
}

std::string ServerAddress::text() const {
    return {bytes, strnlen(bytes, sizeof bytes)};
}

void ConnectionConfigStruct::setConnTypeFromStr(std::string& text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    isTcp = text == "TCP" || text == "3.7 TCP";
}
