/*
 * Turns an error code into its name for people to read, by using the number of the code as an
 * index into a table.
 */
#include "k4proto/k4proto_errors.h"

#include <array>

#include "common/require.h"

namespace k4proto {

std::string errToStr(Errors error) {
    // The order must follow the values of Errors, which run from 0 to 27 without a gap. A new code
    // needs its name at the same position.
    static constexpr std::array names{
        "NoError",
        "ServerUnreach",
        "PortUnreach",
        "ServerTimeout",
        "LoginFail",
        "VerifyServerCertChain",
        "CheckValidationValue",
        "RootCertNotFound",
        "ClientCertExpired",
        "DecryptFail",
        "UpdateSeedFail",
        "IpNegotiationFail",
        "TlsNegotiationFail",
        "DisconnectedByServer",
        "ServerNotResponding",
        "InactivityTimeout",
        "InternalNonfatalError",
        "InternalFatalError",
        "CrlOrRootFileParseFail",
        "UserCertificateRevoke",
        "RootCertificateRevoke",
        "ServerCertificateRevoke",
        "LoginFailOnProxy",
        "TimeOutOnProxy",
        "RandomBroken",
        "NeedOTP",
        "WrongOTP",
        "Unknow",
    };
    const auto value = static_cast<std::uint32_t>(error);
    // Keeps a number cast to Errors, such as 28, from reading past the table.
    KVR_REQUIRE(value < names.size());
    return names[value];
}

}  // namespace k4proto
