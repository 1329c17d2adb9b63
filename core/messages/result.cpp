#include "core/messages/result.h"

#include <algorithm>
#include <functional>

#include "core/messages/codes.h"
#include "core/messages/connection.h"
#include "core/messages/engine.h"
#include "core/messages/key.h"
#include "core/messages/password.h"

namespace kvr::messages {

namespace {

struct Row {
    int code;
    Text text;
};

// In the order of their numbers
constexpr Row rows[] = {
    {result::accessDenied, Text("Access denied")},
    {result::fileNotFound, Text("File or directory does not exist")},
    {-4, Text("Failed to process the command")},
    {-5, Text("Failed to process the command")},
    {result::needsRoot, Text("Root access is required to perform the operation")},
    {result::unknownError, Text("Unknown error")},
    {result::busy, Text("Failed to process the command. Maybe another control program is running")},
    {result::alreadyExists, Text("Already exists")},
    {result::invalidParameters, Text("Invalid parameters")},
    {result::logNotRead, Text("Failed to read log")},
    {result::invalidUserName, Text("Username is invalid")},
    {result::keyStorageNotFound,
     Text("Failed to find the key storage. Removable media is probably not mounted")},
    {result::profileNotFound, Text("Failed to find a profile")},
    {result::certificateNotStored, Text("Failed to write the certificate to the store")},
    {result::noSuchProfile, Text("Failed to find a profile")},
    {result::configurationNotRead, Text("Failed to get configuration data")},
    {result::certificateStoreError, Text("Certificate storage error")},
    {result::keyNotWritten, Text("Failed to write a private key")},
    {result::requestNotWritten, Text("Failed to write a certificate request file")},
    {result::gatewayNotAllowed,
     Text("Access server has not been found in the allowed servers list")},
    {result::invalidGatewayChain, Text("Invalid server certificate chain")},
    {result::gatewayCertificateExpired, Text("Server certificate has expired or is not yet valid")},
    {result::gatewayChainCorrupt,
     Text("Failed to check a server certificate chain - no integrity")},
    {result::gatewayCertificateRevoked, Text("Server certificate has been revoked")},
    {result::invalidGatewayKeyUsage, Text("Server certificate has invalid key usage")},
    {result::gatewayNotAuthentic,
     Text("The access server certificate is invalid or is not authenticated")},
    {result::timedOut, Text("Timeout expired")},
    {result::certificateExpired, Text("Client certificate has expired or is not yet valid")},
    {result::authorityNotFound,
     Text("CA certificates for the user certificate are not found or invalid")},
    {result::certificateRevoked, Text("User certificate has been revoked")},
    {result::certificateCheckFailed, Text("User certificate check failed")},
    {result::invalidKeyUsage, Text("Invalid Key Usage field in the user certificate")},
    {result::connectionFailed, Text("Connection failed")},
    {result::systemError, Text("System error")},
    {result::invalidMtu, Text("MTU value is invalid")},
    {result::keyDataNotRead, Text("Failed to read the key data")},
    {result::entryNotFound, Text("Entry not found")},
    {result::keyNotGenerated, Text("Failed to generate a private key")},
    {result::keyPeriodUnknown,
     Text("Failed to detect a private key usage period of the user certificate")},
    {result::keyNotYetValid, Text("Private key usage period of the user certificate has not come")},
    {result::keyExpired, Text("Private key of the user certificate has been expired")},
    {result::keyOfAnotherCertificate, Text("Failed to check the certificate against private key")},
    {result::serviceUnavailable, Text("kvr service is not available")},
    {result::randomNotReady, Text("Random number generator has not been initialized")},
    {result::selfTestFailed, Text("Selftest failed")},
    {result::userCertificateNotLoaded, Text("Failed to load a user certificate")},
    {result::keyStoragesNotListed, Text("Failed to get a key storages list")},
    {result::keyNotLoaded,
     Text("Failed to load the private key. The key may not present on an attached media")},
    {result::wrongKeyPassword,
     Text("Failed to decrypt the key with the supplied password. Password may be incorrect")},
    {result::keyStorageNotOpened, Text("Failed to open the key storage")},
    {result::rootCertificateNotLoaded,
     Text("Failed to load the root certificate. Store may not contain the required certificate")},
    {result::noDefaultProfile, Text("Failed to find the default profile")},
    {result::noDefaultPassword, Text("Failed to find the default profile password")},
    {result::requestNotMade, Text("Failed to create a certificate request")},
    {result::printableFormNotMade, Text("Failed to create the certificate request printable form")},
    {result::noRoomForKey,
     Text("Failed to save the private key. Not enough space left on the device")},
    {result::idNotFound, Text("ID not found")},
    {result::certificateNotLoaded,
     Text("Failed to load a certificate. A certificate may not present or be corrupted")},
    {result::forbiddenInProfileName, Text("Profile name contains forbidden characters")},
    {result::forbiddenInProxyAuth, Text("Proxy authentication type contains forbidden characters")},
    {result::forbiddenInProxyLogin, Text("Proxy login contains forbidden characters")},
    {result::forbiddenInProxyPassword, Text("Proxy password contains forbidden characters")},
    {result::forbiddenInAddress, Text("Remote address contains forbidden characters")},
    {result::forbiddenInProxyAddress, Text("Proxy address contains forbidden characters")},
    {result::keyNotSaved, Text("Failed to save the private key")},
    {result::keyInfoNotLoaded, Text("Failed to load the key container information")},
    {result::invalidKeyInfo, Text("Key container information contains incorrect data")},
    {result::keyPasswordExpired, Text("Private key password expired")},
    {result::keyPasswordNotSupported,
     Text("This profile does not support the key container password update")},
    {result::keyPasswordNotChanged, Text("Failed to update key container password")},
    {result::defaultPasswordNotSaved, Text("Failed to save the default password")},
    {result::forbiddenInPassword, Text("Password contains invalid characters")},
    {result::wrongPassword, Text("Wrong password")},
    {result::noPassword, Text("Password has not been provided")},
    {result::noStoredPasswords, Text("Profile does not contain stored passwords")},
    {result::authenticationFailed, Text("Authentication error")},
    {result::wrongOneTimePassword, two_factor_auth_error},
    {result::passwordTooWeak, Text("Password does not meet security requirements")},
    {result::usersUnknown, Text("Failed to get a logged users information")},
    {result::invalidCertificate, Text("Certificate is invalid")},
    {result::certificateInUse,
     Text("Failed to remove a certificate which is assigned to the profile or set by default "
          "for TLS connections")},
    {result::certificateNotBound, Text("Certificate is not bound")},
    {result::crlNotFound, Text("CRL not found")},
    {result::crlNotYetValid, Text("CRL needs update")},
    {result::crlOutdated, Text("CRL needs update")},
    {result::invalidCrl, Text("CRL is invalid")},
    {result::crlIssuerNotFound, Text("Root certificate for CRL has not been found")},
    {result::authorityExpired, Text("Root certificate has expired or is not yet valid")},
    {result::invalidAuthority, Text("Root certificate is invalid")},
    {result::authorityRevoked, Text("Root certificate has been revoked")},
    {result::profileNotImported, Text("Failed to import a profile")},
    {result::noProfileInFile, Text("Import profile has not been found in the configuration file")},
    {result::noKeyInFile, Text("Import key has not been found in the configuration file")},
    {result::invalidProfileFile, Text("Configuration file is invalid")},
    {result::unknownFileFormat, Text("Unsupported configuration file format")},
    {result::unknownGatewayVersion, Text("Specified access server version is not supported")},
    {result::tooManyAttempts, Text("Invalid password. The number of attempts is exceeded.")},
    {result::cryptoNotReady, Text("Cryptographic library is not initialized")},
    {result::notEncrypted, Text("Failed to encrypt data")},
    {result::notDecrypted, Text("Failed to decrypt data")},
    {result::connectionNotFound, Text("Connection not found")},
    {result::stillConnecting,
     Text("A connection is still being made. Try again when that is over")},
    {result::nothingChanged, Text("No changes has been made")},
    {result::invalidValue, Text("Invalid value")},
    {result::varnakNotRead, Text("Failed to read from the \"Varnak\" RNG")},
    {result::varnakNotReached, Text("Failed to access the \"Varnak\" RNG")},
    {result::firmwareNotWritten, Text("Failed to write to the \"Varnak\" Trusted Boot Firmware")},
    {result::firmwareEntryNotWritten,
     Text("Failed to write to the \"Varnak\" Trusted Boot Firmware")},
    {result::firmwareNotRead, Text("Failed to read from the \"Varnak\" Trusted Boot Firmware")},
    {result::firmwareNotReached, Text("Failed to access the \"Varnak\" Trusted Boot Firmware")},
    {result::entropyDisabled, Text("Entropy collecting module is disabled")},
    {result::noEntropy, Text("Failed to collect entropy")},
    {result::noCommonSection, Text("Configuration file does not contain the common section")},
    {result::noAuthoritiesInFile, Text("File does not contain CA certificates")},
    {result::invalidKeyFormat, Text("Invalid key format. Please specify a Windows-type key")},
    {result::gatewayNotReached,
     Text("Failed to establish connection with access server. Check your network connection")},
    {result::terminatedByUser, Text("Operation terminated by user")},
};
static_assert(std::ranges::is_sorted(rows, std::greater{}, &Row::code));

/// As functions return it. Not the other way round: the lowest int has no positive counterpart.
int asReturned(int code) {
    return std::min(code, -std::max(code, 0));
}

}  // namespace

std::string error_string(int code) {
    const int number = asReturned(code);
    switch (number) {
        case 0:
            return {};
        case -63:
            return error_name_too_long(64);
        case result::passwordTooLong:
            return error_password_too_long(64);
        case result::addressTooLong:
            return error_address_too_long(128);
        case result::otherUserConnected:
            return multi_login_cannot_connect();
        case result::userChanged:
            return user_changed_cannot_connect();
        case result::poorEntropy:
            return joined(repeated_low_entropy_quality,
                          Text("Entropy collecting module will be disabled!"));
        case result::firmwareFull:
            return std::string(varnak_write_error()) + ": " + no_free_entries();
    }
    const auto row = std::ranges::lower_bound(rows, number, std::greater{}, &Row::code);
    if (row != std::end(rows) && row->code == number) return row->text();
    return fill("Error code: %d", {static_cast<int>(0u - static_cast<unsigned int>(number))});
}

std::string titled_error_string(int code) {
    return error(error_string(code));
}

std::string error(const std::string& text) {
    return fill("Error: %s", {text});
}

std::string profile_status(int code) {
    switch (asReturned(code)) {
        case result::certificateNotBound:
            return Text("Certificate is not bound")();
        case result::noAddress:
            return Text("Access server address is empty")();
        case result::noLogin:
            return Text("Login is empty")();
        case result::invalidValue:
            return invalid_parameters();
        default:
            return cert_status(code);
    }
}

std::string profile_titled_status(int code) {
    return fill("Profile status: %s", {profile_status(code)});
}

std::string cert_status(int code) {
    switch (asReturned(code)) {
        case 0:
            return Text("Valid")();
        case result::gatewayCertificateRevoked:
        case result::certificateRevoked:
        case result::namedByRevocationList:
        case result::authorityRevoked:
            return Text("Revoked")();
        case result::invalidGatewayChain:
        case result::gatewayChainCorrupt:
        case result::authorityNotFound:
            return Text("Certificate chaining error")();
        case result::crlNotFound:
        case result::crlNotYetValid:
        case result::crlOutdated:
            return Text("CRL required")();
        case result::certificateExpired:
        case result::authorityExpired:
            return Text("Expired or not yet valid")();
        case result::keyStorageNotFound:
        case result::keyStorageNotOpened:
            return Text("Failed to load the private key")();
        case result::invalidCertificate:
        case result::invalidAuthority:
            return Text("Invalid")();
        case result::certificateStoreError:
            return Text("Failed to load from the storage")();
        case result::invalidKeyUsage:
            return Text("Invalid key usage")();
        case result::certificateCheckFailed:
        case result::keyPeriodUnknown:
        case result::keyNotYetValid:
        case result::keyExpired:
            return error_string(code);
        default:
            return Text("Unknown status")();
    }
}

std::string cert_titled_status(int code) {
    return fill("Certificate status: %s", {cert_status(code)});
}

std::string crl_status(int code) {
    switch (asReturned(code)) {
        case 0:
            return Text("Valid")();
        case result::crlNotFound:
            return Text("Not found")();
        case result::crlNotYetValid:
            return Text("Not yet valid")();
        case result::crlOutdated:
            return Text("Needs update")();
        case result::crlIssuerNotFound:
            return Text("Root certificate has not been found")();
        default:
            return Text("Unknown status")();
    }
}

std::string clr_titled_status(int code) {
    return fill("CRL status: %s", {crl_status(code)});
}

std::string error_name_too_long(int limit) {
    return fill("Name is too long (> %d symbols)", {limit});
}

const char* error_value_too_long() {
    return Text("Value is too long")();
}

std::string error_value_too_long(int limit) {
    return fill("Value is too long (> %d symbols)", {limit});
}

std::string error_value_size_not_equal(int required) {
    return fill("Incorrect symbols count (required %d)", {required});
}

std::string error_address_too_long(int limit) {
    return fill("Address is too long (> %d max)", {limit});
}

}  // namespace kvr::messages
