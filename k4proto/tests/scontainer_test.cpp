#include <gtest/gtest.h>

#include "k4proto/keys/mask_scontainer.h"

namespace {

TEST(SecretContainers, MaskedSecretsComeBackAndAreNotInMemory) {
    K4SecContainer secret(std::string_view("the private key of 32 characters"));
    const K4MaskedSecContainer<32> one(std::span<const unsigned char, 32>(secret.data(), 32));
    K4MaskedSecContainer<32> other;
    EXPECT_NE(other.body(), K4MaskedSecContainer<32>().body());
    other.assign(secret);

    const auto memory = [](const auto& object) {
        return std::string_view(reinterpret_cast<const char*>(&object), sizeof object);
    };
    EXPECT_NE(memory(one), memory(other));
    for (const K4MaskedSecContainer<32>* container : {&one, &std::as_const(other)}) {
        K4SecContainer out(std::string_view("what was there before"));
        container->body(out);
        EXPECT_EQ(out, secret);
        const std::string_view start(reinterpret_cast<const char*>(secret.data()), 4);
        EXPECT_EQ(memory(*container).find(start), std::string_view::npos);
    }
}

TEST(SecretContainers, WipingLeavesTheSizeAndNothingElse) {
    const K4SecContainer secret(std::string_view("a seed of the random generator"));
    K4SecContainer copy = secret;
    copy.wipe();
    EXPECT_EQ(copy.size(), secret.size());
    EXPECT_NE(copy, secret);
    copy.init(3);
    EXPECT_EQ(copy, K4SecContainer(std::string_view("\0\0\0", 3)));

    copy = secret;
    copy.assign(copy.data() + 2, 4);
    EXPECT_EQ(copy, K4SecContainer(std::string_view("seed")));
}

TEST(SecretContainersDeathTest, OtherLengthsAreABrokenPrecondition) {
    K4MaskedSecContainer<40> masked;
    K4FixedSecContainer<64> fixed;
    EXPECT_DEATH(masked.assign("", 1), "size == N");
    EXPECT_DEATH(fixed.assign(K4SecContainer()), "size == N");
}

}  // namespace
