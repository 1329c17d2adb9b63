// Key containers that are cut or altered, by the thousand.
#include <dlfcn.h>
#include <twcrypt/pkcs5.h>

#include "k4proto/tests/keycontainers.h"

using namespace keycontainers;

// The libraries find this before the real one. One round instead of 2000.
twcStatus_t twcpPKCS5GostDeriveKey2012NoCheck(twcPKCS5Request_t* request) {
    // The real function reads the count from the same request, so it must be changed before the
    // call. RTLD_NEXT looks past this definition; a plain call by name would end up here again.
    request->iterations = 1;
    return reinterpret_cast<decltype(&twcpPKCS5GostDeriveKey2012NoCheck)>(
        dlsym(RTLD_NEXT, "twcpPKCS5GostDeriveKey2012NoCheck"))(request);
}

namespace {

class DamagedKeyContainer : public Test, public testing::WithParamInterface<Kind> {
protected:
    /// It gives the true secrets or none, and a failed update leaves it alone.
    static void expectHarmless(const Bytes& damaged) {
        // Being refused at loading is a harmless outcome too.
        const auto container = open(damaged);
        if (!container) return;
        const Opened opened(*container);
        EXPECT_TRUE(opened.isRight() || opened.failed(opened.key_error));
        // The update must end in the same error as reading the key did. If it succeeds, the new
        // seed counts up from 7; if not, the bytes are still the damaged ones.
        const auto error = container->updateSeed(Counting<Seed>(7), password);
        EXPECT_EQ(error, opened.key_error);
        EXPECT_TRUE(error == cryptoError::NoError ? Opened(*container).isRight(7)
                                                  : container->getBinary() == damaged);
    }
    // The container starts empty, so after a failed upgrade it must still have no bytes.
    static void expectHarmlessUpgrade(const Bytes& damaged) {
        const auto container = crypto::createPcks15Container();
        const auto error = container->upgrage(damaged, password, counting(24, 0));
        EXPECT_TRUE(error == cryptoError::NoError ? Opened(*container).isRight()
                                                  : container->getBinary().empty());
    }

    const Bytes stored = GetParam().seal();
};

TEST_P(DamagedKeyContainer, NeverGivesAWrongKey) {
    for (std::size_t i = 0; i < stored.size(); ++i)
        for (const int change : {0x01, 0x80, 0xFF}) {
            SCOPED_TRACE(testing::Message() << "byte " << i << ", change " << change);
            Bytes altered = stored;
            altered[i] = static_cast<char>(altered[i] ^ change);
            expectHarmless(altered);
            // The bare part of a Pkcs15 container is its first 866 bytes. Changes beyond that are
            // cut off here, and the 120 bytes of a Pbkdf2 container stay whole.
            altered.resize(std::min<std::size_t>(altered.size(), 866));
            expectHarmlessUpgrade(altered);
            // Stops at the first bad byte instead of reporting thousands.
            if (HasFailure()) return;
        }
}

TEST_P(DamagedKeyContainer, GivesNothingWhenCut) {
    // Covers each shorter length, from nothing to one byte less than the whole.
    for (std::size_t size = 0; size < stored.size(); ++size) {
        SCOPED_TRACE(size);
        const Bytes cut(stored.begin(), stored.begin() + size);
        expectHarmless(cut);
        expectHarmlessUpgrade(cut);
        if (HasFailure()) return;
    }
}

INSTANTIATE_TEST_SUITE_P(, DamagedKeyContainer, testing::Values(pkcs15, pbkdf2),
                         [](const auto& info) { return info.param.name; });

}  // namespace
