// Memory that forgets its secrets. The compiler may not drop these writes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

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

/// Wipes memory before it is given back.
template <typename T>
struct WipingAllocator : std::allocator<T> {
    void deallocate(T* memory, std::size_t count) {
        wipe(memory, count * sizeof(T));
        std::allocator<T>::deallocate(memory, count);
    }
};
/// Any number of bytes. They leave no copies behind when the vector grows.
using WipedBytes = std::vector<std::uint8_t, WipingAllocator<std::uint8_t>>;

}  // namespace kvr
