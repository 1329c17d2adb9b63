// Both kinds of key containers, for tests that ask the same of them.
#pragma once

#include <gmock/gmock.h>
#include <twcrypt.h>

#include <string_view>

#include "k4proto/keys/pkey_container.h"

namespace keycontainers {

using Bytes = std::vector<char>;
using crypto::cryptoError;
using Key = K4MaskedSecContainer<32>;
using Seed = K4MaskedSecContainer<40>;

/// Bytes that count up.
inline K4SecContainer counting(std::size_t size, unsigned char first) {
    // Values wrap after 255, so counting(256, 1) ends with a 0.
    K4SecContainer out;
    out.init(size);
    for (std::size_t i = 0; i < size; ++i) out.data()[i] = static_cast<unsigned char>(first + i);
    return out;
}

template <class Masked>
struct Counting : Masked {
    // Counting<Seed>(100), for example, holds the 40 bytes 100 to 139.
    explicit Counting(unsigned char first) { this->assign(counting(Masked::size(), first)); }
};

// Same length, and only the case of the last letter differs.
inline const K4SecContainer password(std::string_view("correct horse")),
    wrong(std::string_view("correct horsE"));

// A kind is its factory function together with the salt length that generate demands and the
// length of the stored bytes.
struct Kind {
    const char* name;
    std::shared_ptr<crypto::pkeyContainer> (*make)();
    std::size_t salt, size;

    // The key counts from 1 and the seed from 100. Opened::isRight relies on these numbers, so
    // they have to change together.
    Bytes seal(const K4SecContainer& secret = password) const {
        const auto container = make();
        EXPECT_TRUE(container->generate(Counting<Key>(1), Counting<Seed>(100), secret,
                                        counting(salt, 50), 0));
        return container->getBinary();
    }
};
inline constexpr Kind pkcs15{"Pkcs15", crypto::createPcks15Container, 24, 905},
    pbkdf2{"Pbkdf2", crypto::createPBKDF2Container, 32, 120};

class Test : public testing::Test {
protected:
    // Members of derived fixtures, such as an open container, are made after this and destroyed
    // before twcRelease, so they live entirely between the two calls.
    Test() { EXPECT_EQ(twcAcquire(), TWC_STATUS_OK); }
    ~Test() override { twcRelease(); }

    // The factory tells the kind from the bytes and gives null if it refuses them, so callers have
    // to check.
    static std::shared_ptr<crypto::pkeyContainer> open(const Bytes& bytes) {
        return crypto::getCurrenContainerFactory()->create(bytes);
    }
};

/// What a container answers to a password, as seen from outside.
struct Opened {
    Opened(const crypto::pkeyContainer& container, const K4SecContainer& secret = password) {
        // Both outputs start out counting from 200, values that no sealed secret has. That is how
        // failed() can tell that nothing was written.
        Counting<Key> out_key(200);
        Counting<Seed> out_seed(200);
        key_error = container.extractPkey(out_key, secret);
        seed_error = container.extractSeed(out_seed, secret);
        key = out_key.body();
        seed = out_seed.body();
    }
    /// The secrets of Kind::seal, or those with another seed.
    bool isRight(unsigned char seed_first = 100) const {
        return key_error == cryptoError::NoError && seed_error == cryptoError::NoError &&
               key == counting(32, 1) && seed == counting(40, seed_first);
    }
    /// Failed with this, and nothing written.
    bool failed(cryptoError error) const {
        // Both reads have to end in the same error.
        return key_error == error && seed_error == error && key == counting(32, 200) &&
               seed == counting(40, 200);
    }

    cryptoError key_error, seed_error;
    K4SecContainer key, seed;
};

}  // namespace keycontainers
