#include "common/secret.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <new>

using kvr::FixedSecret;
using kvr::MaskedSecret;
using kvr::Secret;
using testing::Each;

namespace {

constexpr std::string_view secret = "correct horse battery staple....";
bool watching = false;
int betrayals = 0;  // blocks that were released with the secret in them

bool holdsSecret(const void* memory, std::size_t size) {
    const std::string_view bytes(static_cast<const char*>(memory), size);
    return bytes.find(secret.substr(0, 16)) != bytes.npos;
}

std::string plain(const Secret& bytes) {
    return {bytes.data(), bytes.data() + bytes.size()};
}

template <std::size_t Size>
std::string plain(const MaskedSecret<Size>& masked) {
    Secret out;
    masked.body(out);
    return plain(out);
}

}  // namespace

// Inlined, they would look like a mismatch to the compiler.
[[gnu::noinline]] void operator delete(void* block, std::size_t size) noexcept {
    if (watching && holdsSecret(block, size)) ++betrayals;
    std::free(block);
}
[[gnu::noinline]] void operator delete(void* block) noexcept {
    std::free(block);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* block = std::malloc(size)) return block;
    throw std::bad_alloc();
}

TEST(Secrets, TakesAndGivesBytes) {
    Secret bytes{std::string_view("abc")};
    Secret copy = bytes;
    copy.append(bytes);
    copy.append(copy);
    EXPECT_EQ(plain(copy), "abcabcabcabc");
    bytes.init(5);
    EXPECT_EQ(plain(bytes), std::string(5, '\0'));
    bytes.assign(copy.data() + 1, 3);
    EXPECT_EQ(plain(bytes), "bca");
    bytes.assign(bytes);
    EXPECT_EQ(plain(bytes), "bca");
    bytes.wipe();
    EXPECT_EQ(bytes.size(), 3u);
    EXPECT_NE(plain(bytes), "bca");
}

TEST(Secrets, ReleasesNoMemoryWithSecretsInIt) {
    watching = true;
    {
        Secret bytes(secret), other(secret);
        bytes.append(other);
        bytes.assign(other);
        other = Secret(secret);
        other.init(1000);
        bytes.wipe();
        bytes.init(1000);
        MaskedSecret<32> masked;
        masked.assign(Secret(secret));
        masked.body(bytes);
    }
    watching = false;
    EXPECT_EQ(betrayals, 0);

    alignas(FixedSecret<32>) unsigned char memory[sizeof(FixedSecret<32>)];
    auto* fixed = new (memory) FixedSecret<32>;
    EXPECT_THAT(std::vector(fixed->data(), fixed->data() + 32), Each(0));
    fixed->assign(Secret(secret));
    EXPECT_TRUE(holdsSecret(memory, sizeof memory));
    fixed->~FixedSecret();
    EXPECT_FALSE(holdsSecret(memory, sizeof memory));
}

TEST(Secrets, MaskedValuesAreNotInMemory) {
    MaskedSecret<32> masked;
    EXPECT_NE(plain(masked), plain(MaskedSecret<32>()));  // random until assigned
    masked.assign(Secret(secret));
    EXPECT_FALSE(holdsSecret(&masked, sizeof masked));
    EXPECT_EQ(plain(masked), secret);
    EXPECT_EQ(plain(masked), secret);
    masked.clear();
    EXPECT_EQ(plain(masked), "");
    FixedSecret<32> fixed;
    fixed.assign(Secret(secret));
    masked.assign(fixed);
    EXPECT_EQ(plain(masked), secret);
}

TEST(Secrets, FixedSizesEndTheProcessForAnyOther) {
    unsigned char bytes[41] = {};
    for (const std::size_t size : {39, 41}) {
        EXPECT_DEATH(MaskedSecret<40>().assign(bytes, size), "another number of bytes");
        EXPECT_DEATH(FixedSecret<40>().assign(Secret(bytes, size)), "another number of bytes");
    }
}
