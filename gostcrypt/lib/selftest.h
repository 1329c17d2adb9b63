// The self tests, in the order in which twcTest runs them. Each answers TWC_STATUS_OK, the status
// of a call that failed, or TWC_STATUS_FAILED for a wrong result.
#pragma once

#include "gostcrypt/include/twcrypt/base.h"

namespace twc {

/// Runs them all and answers the first status that is not TWC_STATUS_OK.
twcStatus_t runSelfTests();

twcStatus_t gost89_self_test();
twcStatus_t gost89_self_test_RDP_SBOXes();
twcStatus_t gost15_self_test();
twcStatus_t hash94_self_test();
twcStatus_t hmac94_self_test();
twcStatus_t hash2012_self_test();
twcStatus_t hmac2012_self_test();
twcStatus_t prf_self_test();
twcStatus_t KeyDistribution_self_test();
twcStatus_t sign2012_self_test();
twcStatus_t pbkdf2_self_test();
twcStatus_t aead_self_test();
twcStatus_t random_add_entropy_self_test();

}  // namespace twc
