#include "common/ntlm/ntlm.h"

#include <gmock/gmock.h>

#include "common/hex.h"

using namespace kvr;
using namespace kvr::literals;

TEST(Ntlm, ProxiesAcceptTheAnswers) {
    constexpr auto server = "0123456789abcdef"_hex, client = "aaaaaaaaaaaaaaaa"_hex;
    constexpr struct {
        std::string_view password;
        ntlm::Response expected;
    } cases[] = {
        {"Password", "7537f803ae367128ca458204bde7caf81e97ed2683267232"_hex},  // MS-NLMP 4.2.3
        // Computed with OpenSSL.
        {"пароль😀", "4ba3e385a6a8a5a7d44057cea0d6707dddc6bd5974d0f5aa"_hex},
        {"", "83d37901e536a45027d95bfd36b08c58bbfc2d6978555475"_hex},
    };
    for (const auto& [password, expected] : cases) {
        const auto answer = ntlm::answer(password, server, client);
        EXPECT_EQ(answer.nt, expected) << password;
        EXPECT_EQ(answer.lm, "aaaaaaaaaaaaaaaa00000000000000000000000000000000"_hex);
    }
    EXPECT_EQ(ntlm::passwordKey("\xCF\xE0"), ntlm::passwordKey("Ïà"));
}
