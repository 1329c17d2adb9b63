// Why a connection attempt ended.
#pragma once

#include <cstdint>
#include <string>

#include "common/api.h"

namespace k4proto {

enum class Errors : std::uint32_t {
    NoError = 0,
    ServerUnreach = 1,
    PortUnreach = 2,
    ServerTimeout = 3,
    LoginFail = 4,
    VerifyServerCertChain = 5,
    CheckValidationValue = 6,
    RootCertNotFound = 7,
    ClientCertExpired = 8,
    DecryptFail = 9,      // the key container does not open
    UpdateSeedFail = 10,  // the caller did not store a new seed or key container
    IpNegotiationFail = 11,
    TlsNegotiationFail = 12,
    DisconnectedByServer = 13,
    ServerNotResponding = 14,
    InactivityTimeout = 15,
    InternalNonfatalError = 16,
    InternalFatalError = 17,
    CrlOrRootFileParseFail = 18,
    UserCertificateRevoke = 19,
    RootCertificateRevoke = 20,
    ServerCertificateRevoke = 21,
    LoginFailOnProxy = 22,
    TimeOutOnProxy = 23,
    RandomBroken = 24,  // the random generator failed its own tests
    NeedOTP = 25,       // the gateway asks for a one-time password
    WrongOTP = 26,
    Unknow = 27,
};

/// The name as above. Any other value is a broken precondition.
KVR_API std::string errToStr(Errors error);

/// Whether another attempt may help.
constexpr bool recoverable(Errors error) {
    const auto value = static_cast<std::uint32_t>(error);
    return (value >= 1 && value <= 3) || (value >= 13 && value <= 16) ||
           (value >= 25 && value <= 27);
}

}  // namespace k4proto
