/*
 * Checks that the containers for secrets handle bytes correctly and leave none behind. The global
 * operator delete is replaced for the whole program and, while watching is set, searches each
 * block it is told the size of for the secret. Objects that don't live on the heap are searched
 * directly with holdsSecret. The last test expects the process to end when a fixed size is not
 * met.
 */
#include "k3crypto/auth/seccontainer.h"

#include <algorithm>
#include <new>

#include "k3crypto/tests/started.h"

using testing::Each;
using testing::ElementsAre;

namespace {

constexpr std::string_view secret = "correct horse battery staple....";
bool watching = false;
int betrayals = 0;  // blocks that were released with the secret in them

// The first 16 of the 32 bytes are enough, so a copy whose end was overwritten still counts.
bool holdsSecret(const void* memory, std::size_t size) {
    const std::string_view bytes(static_cast<const char*>(memory), size);
    return bytes.find(secret.substr(0, 16)) != bytes.npos;
}

std::string plain(const SecContainer& bytes) {
    return {bytes.data(), bytes.data() + bytes.size()};
}

template <std::size_t Size>
std::string plain(const MaskedSecContainer<Size>& masked) {
    SecContainer out;
    masked.body(out);
    return plain(out);
}

}  // namespace

// Inlined, they would look like a mismatch to the compiler.
[[gnu::noinline]] void operator delete(void* block, std::size_t size) noexcept {
    // Has to look before free, after which the block may no longer be read.
    if (watching && holdsSecret(block, size)) ++betrayals;
    std::free(block);
}
[[gnu::noinline]] void operator delete(void* block) noexcept {
    std::free(block);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    // Must be malloc, since both deletes above hand their blocks to free.
    if (void* block = std::malloc(size)) return block;
    throw std::bad_alloc();
}

TEST(SecContainer, TakesAndGivesBytes) {
    SecContainer bytes{std::string_view("abc")};
    SecContainer copy = bytes;
    copy.append(bytes);
    // Source and target are the same memory, which may move as it grows: "abcabc" has to become
    // twelve letters.
    copy.append(copy);
    EXPECT_EQ(plain(copy), "abcabcabcabc");
    bytes.init(5);
    EXPECT_EQ(plain(bytes), std::string(5, '\0'));
    // Takes three letters from offset 1 of "abcabcabcabc", which gives "bca".
    bytes.assign(copy.data() + 1, 3);
    EXPECT_EQ(plain(bytes), "bca");
    bytes.assign(bytes);
    EXPECT_EQ(plain(bytes), "bca");
    bytes.wipe();
    EXPECT_TRUE(bytes.empty());
}

TEST(SecContainer, ReleasesNoMemoryWithSecretsInIt) {
    watching = true;
    {
        // The steps replace, grow, shrink or move buffers that hold the secret. The braces end
        // before watching is switched off, so the destructors are observed too.
        SecContainer bytes(secret), other(secret);
        bytes.append(other);
        bytes.assign(other);
        other = SecContainer(secret);
        other.init(1000);
        bytes.wipe();
        bytes.init(1000);
        MaskedSecContainer<32> masked;
        masked.assign(SecContainer(secret));
        masked.body(bytes);
    }
    watching = false;
    EXPECT_EQ(betrayals, 0);

    // The object is built in a buffer of the test's own, which may still be read after the
    // destructor has run.
    alignas(FixedSecContainer<32>) unsigned char memory[sizeof(FixedSecContainer<32>)];
    auto* fixed = new (memory) FixedSecContainer<32>;
    EXPECT_THAT(std::vector(fixed->data(), fixed->data() + 32), Each(0));
    fixed->assign(SecContainer(secret));
    // Shows that the search does find the secret, without which the check after the destructor
    // would prove nothing.
    EXPECT_TRUE(holdsSecret(memory, sizeof memory));
    fixed->~FixedSecContainer();
    EXPECT_FALSE(holdsSecret(memory, sizeof memory));
}

TEST(SecContainer, MaskedValuesAreNotInMemory) {
    MaskedSecContainer<32> masked;
    EXPECT_NE(plain(masked), plain(MaskedSecContainer<32>()));  // random until assigned
    masked.assign(SecContainer(secret));
    EXPECT_FALSE(holdsSecret(&masked, sizeof masked));
    EXPECT_EQ(plain(masked), secret);
    // Read twice, because taking the value out must not change what is stored.
    EXPECT_EQ(plain(masked), secret);
    masked.clear();
    // Cleared means no bytes at all, not 32 zeros.
    EXPECT_EQ(plain(masked), "");
    FixedSecContainer<32> fixed;
    fixed.assign(SecContainer(secret));
    masked.assign(fixed);
    EXPECT_EQ(plain(masked), secret);
}

TEST(SecContainer, FixedSizesEndTheProcessForAnyOther) {
    unsigned char bytes[41] = {};
    // One below and one above 40; the array has 41 bytes so that both can be read. EXPECT_DEATH
    // runs its statement in a child process, so the loop goes on.
    for (const std::size_t size : {39, 41}) {
        EXPECT_DEATH(MaskedSecContainer<40>().assign(bytes, size), "at different size");
        EXPECT_DEATH(FixedSecContainer<40>().assign(SecContainer(bytes, size)),
                     "at different size");
    }
}
