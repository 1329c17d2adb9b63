// Memory that forgets its secrets. The compiler may not drop these writes.
#pragma once

#include <cstddef>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace kvr {

inline void wipe(void* data, std::size_t size) {
    explicit_bzero(data, size);
}

/// Leaves the text empty.
inline void wipe(std::string& text) {
    wipe(text.data(), text.size());
    text.clear();
}

/// A text that is wiped when it goes out of scope.
struct WipedText : std::string {
    WipedText() = default;
    explicit WipedText(std::string_view text) : std::string(text) {}
    WipedText(const WipedText&) = default;
    WipedText& operator=(const WipedText&) = default;
    using std::string::operator=;
    ~WipedText() { wipe(*this); }
};

/// A plain value that starts zeroed and is wiped when it goes out of scope.
template <typename T>
struct Wiped : T {
    static_assert(std::is_trivially_copyable_v<T>);
    Wiped() : T{} {}
    explicit Wiped(const T& value) : T(value) {}
    Wiped(const Wiped&) = default;
    Wiped& operator=(const Wiped&) = default;
    ~Wiped() { wipe(static_cast<T*>(this), sizeof(T)); }
};

}  // namespace kvr
