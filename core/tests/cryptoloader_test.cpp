#include "core/cryptoloader.h"

#include <gtest/gtest.h>
#include <twcrypt.h>

namespace {

bool running() {
    return twcStatus() == TWC_STATUS_OK;
}

TEST(CryptoLoader, StopsWithItsLastUser) {
    CryptoLoader::destroy();
    for (int round = 0; round < 2; ++round) {
        CryptoLoader::init();
        CryptoLoader::init();
        CryptoLoader::destroy();
        EXPECT_TRUE(running());
        EXPECT_TRUE(CryptoLoader::reinit());
        EXPECT_TRUE(running());
        CryptoLoader::destroy();
        EXPECT_FALSE(running());
    }
}

}  // namespace
