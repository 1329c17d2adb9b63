/*
 * Runs the library's self-tests one after another in the order of the table and returns the first
 * status that is not zero, or TWC_STATUS_OK when none fails.
 */
#include "gostcrypt/lib/selftest.h"

namespace twc {

twcStatus_t runSelfTests() {
    constexpr twcStatus_t (*tests[])() = {
        gost89_self_test,
        gost89_self_test_RDP_SBOXes,
        gost15_self_test,
        hash94_self_test,
        hmac94_self_test,
        hash2012_self_test,
        hmac2012_self_test,
        prf_self_test,
        KeyDistribution_self_test,
        sign2012_self_test,
        pbkdf2_self_test,
        aead_self_test,
        random_add_entropy_self_test,
    };
    for (const auto test : tests)
        if (const auto status = test()) return status;
    return TWC_STATUS_OK;
}

}  // namespace twc
