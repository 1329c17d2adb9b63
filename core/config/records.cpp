#include "core/config/records.h"

#include <algorithm>
#include <cstdlib>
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

int UserConfigStruct::certificateIndex() const {
    char* end;
    const auto index = static_cast<int>(std::strtoul(cert.c_str(), &end, 16));
    return end == cert.c_str() ? -1 : index;
}
