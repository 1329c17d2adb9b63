#include "core/cryptoloader.h"

#include <gtest/gtest.h>

#include "k3proto/library.h"

namespace {

int running = 0;

}  // namespace

// In place of the library's: others in this process keep its cryptography running.
bool K3Proto::initialize() {
    ++running;
    return true;
}
void K3Proto::deinitialize() {
    --running;
}

namespace {

TEST(CryptoLoader, StopsWithItsLastUser) {
    CryptoLoader::destroy();
    EXPECT_EQ(running, 0);
    for (int round = 0; round < 2; ++round) {
        CryptoLoader::init();
        CryptoLoader::init();
        CryptoLoader::destroy();
        EXPECT_EQ(running, 1);
        EXPECT_TRUE(CryptoLoader::reinit());
        EXPECT_EQ(running, 1);
        CryptoLoader::destroy();
        EXPECT_EQ(running, 0);
    }
}

}  // namespace
