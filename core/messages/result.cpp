#include "core/messages/result.h"

#include <algorithm>

#include "core/messages/connection.h"
#include "core/messages/key.h"
#include "core/messages/password.h"

namespace kvr::messages {

namespace {

struct Row {
    int code;
    Text text;
};

// In ascending order
constexpr Row rows[] = {
    {1, Text("Access denied")},
    {2, Text("File or directory does not exist")},
    {4, Text("Failed to process the command")},
    {5, Text("Failed to process the command")},
    {13, Text("Root access is required to perform the operation")},
    {14, Text("Unknown error")},
    {16, Text("Failed to process the command. Maybe another control program is running")},
    {17, Text("Already exists")},
    {22, Text("Invalid parameters")},
    {1000, Text("Failed to read log")},
    {1001, Text("Username is invalid")},
    {1003, Text("Failed to find the key storage. Removable media is probably not mounted")},
    {1004, Text("Failed to find a profile")},
    {1005, Text("Failed to write the certificate to the store")},
    {1006, Text("Failed to find a profile")},
    {1007, Text("Failed to get configuration data")},
    {1008, Text("Certificate storage error")},
    {1009, Text("Failed to write a private key")},
    {1010, Text("Failed to write a certificate request file")},
    {1011, Text("Access server has not been found in the allowed servers list")},
    {1012, Text("Invalid server certificate chain")},
    {1013, Text("Server certificate has expired or is not yet valid")},
    {1014, Text("Failed to check a server certificate chain - no integrity")},
    {1015, Text("Server certificate has been revoked")},
    {1016, Text("Server certificate has invalid key usage")},
    {1017, Text("The access server certificate is invalid or is not authenticated")},
    {1022, Text("Timeout expired")},
    {1023, Text("Client certificate has expired or is not yet valid")},
    {1024, Text("CA certificates for the user certificate are not found or invalid")},
    {1025, Text("User certificate has been revoked")},
    {1026, Text("User certificate check failed")},
    {1027, Text("Invalid Key Usage field in the user certificate")},
    {1034, Text("Connection failed")},
    {1035, Text("System error")},
    {1037, Text("MTU value is invalid")},
    {1038, Text("Failed to read the key data")},
    {1039, Text("Entry not found")},
    {1040, Text("Failed to generate a private key")},
    {1053, Text("Failed to detect a private key usage period of the user certificate")},
    {1054, Text("Private key usage period of the user certificate has not come")},
    {1055, Text("Private key of the user certificate has been expired")},
    {1056, Text("Failed to check the certificate against private key")},
    {1080, Text("kvr service is not available")},
    {1081, Text("Random number generator has not been initialized")},
    {1082, Text("Selftest failed")},
    {1083, Text("Failed to load a user certificate")},
    {1084, Text("Failed to get a key storages list")},
    {1085, Text("Failed to load the private key. The key may not present on an attached media")},
    {1086, Text("Failed to decrypt the key with the supplied password. Password may be incorrect")},
    {1087, Text("Failed to open the key storage")},
    {1088,
     Text("Failed to load the root certificate. Store may not contain the required certificate")},
    {1089, Text("Failed to find the default profile")},
    {1090, Text("Failed to find the default profile password")},
    {1094, Text("Failed to create a certificate request")},
    {1095, Text("Failed to create the certificate request printable form")},
    {1096, Text("Failed to save the private key. Not enough space left on the device")},
    {1097, Text("ID not found")},
    {1098, Text("Failed to load a certificate. A certificate may not present or be corrupted")},
    {1100, Text("Profile name contains forbidden characters")},
    {1101, Text("Proxy authentication type contains forbidden characters")},
    {1102, Text("Proxy login contains forbidden characters")},
    {1103, Text("Proxy password contains forbidden characters")},
    {1104, Text("Remote address contains forbidden characters")},
    {1105, Text("Proxy address contains forbidden characters")},
    {1110, Text("Failed to save the private key")},
    {1120, Text("Failed to load the key container information")},
    {1121, Text("Key container information contains incorrect data")},
    {1122, Text("Private key password expired")},
    {1123, Text("This profile does not support the key container password update")},
    {1124, Text("Failed to update key container password")},
    {1140, Text("Failed to save the default password")},
    {1150, Text("Password contains invalid characters")},
    {1151, Text("Wrong password")},
    {1152, Text("Password has not been provided")},
    {1153, Text("Profile does not contain stored passwords")},
    {1154, Text("Authentication error")},
    {1160, Text("Password does not meet security requirements")},
    {1200, Text("Failed to get a logged users information")},
    {1203, Text("Certificate is invalid")},
    {1204, Text("Failed to remove a certificate which is assigned to the profile or set by default "
                "for TLS connections")},
    {1205, Text("Certificate is not bound")},
    {1210, Text("CRL not found")},
    {1211, Text("CRL needs update")},
    {1212, Text("CRL needs update")},
    {1213, Text("CRL is invalid")},
    {1214, Text("Root certificate for CRL has not been found")},
    {1220, Text("Root certificate has expired or is not yet valid")},
    {1221, Text("Root certificate is invalid")},
    {1222, Text("Root certificate has been revoked")},
    {1300, Text("Failed to import a profile")},
    {1302, Text("Import profile has not been found in the configuration file")},
    {1303, Text("Import key has not been found in the configuration file")},
    {1304, Text("Configuration file is invalid")},
    {1305, Text("Unsupported configuration file format")},
    {1306, Text("Specified access server version is not supported")},
    {1307, Text("Invalid password. The number of attempts is exceeded.")},
    {1350, Text("Cryptographic library is not initialized")},
    {1351, Text("Failed to encrypt data")},
    {1352, Text("Failed to decrypt data")},
    {1400, Text("Connection not found")},
    {1500, Text("No changes has been made")},
    {1501, Text("Invalid value")},
    {1600, Text("Failed to read from the \"Varnak\" RNG")},
    {1601, Text("Failed to access the \"Varnak\" RNG")},
    {1603, Text("Failed to write to the \"Varnak\" Trusted Boot Firmware")},
    {1604, Text("Failed to write to the \"Varnak\" Trusted Boot Firmware")},
    {1605, Text("Failed to read from the \"Varnak\" Trusted Boot Firmware")},
    {1606, Text("Failed to access the \"Varnak\" Trusted Boot Firmware")},
    {1608, Text("Entropy collecting module is disabled")},
    {1609, Text("Failed to collect entropy")},
    {1700, Text("Configuration file does not contain the common section")},
    {1800, Text("File does not contain CA certificates")},
    {1900, Text("Invalid key format. Please specify a Windows-type key")},
    {2000,
     Text("Failed to establish connection with access server. Check your network connection")},
    {3000, Text("Operation terminated by user")},
};
static_assert(std::ranges::is_sorted(rows, {}, &Row::code));

/// The lowest int has no positive counterpart and stays as it is.
int magnitude(int code) {
    return code < 0 ? static_cast<int>(0u - static_cast<unsigned int>(code)) : code;
}

}  // namespace

std::string error_string(int code) {
    const int number = magnitude(code);
    switch (number) {
        case 0:
            return {};
        case 63:
            return error_name_too_long(64);
        case 1002:
            return error_password_too_long(64);
        case 1099:
            return error_address_too_long(128);
        case 1201:
            return multi_login_cannot_connect();
        case 1202:
            return user_changed_cannot_connect();
        case 1602:
            return joined(repeated_low_entropy_quality,
                          Text("Entropy collecting module will be disabled!"));
        case 1607:
            return std::string(varnak_write_error()) + ": " + no_free_entries();
    }
    const auto row = std::ranges::lower_bound(rows, number, {}, &Row::code);
    if (row != std::end(rows) && row->code == number) return row->text();
    return fill("Error code: %d", {number});
}

std::string titled_error_string(int code) {
    return error(error_string(code));
}

std::string error(const std::string& text) {
    return fill("Error: %s", {text});
}

std::string profile_status(int code) {
    switch (magnitude(code)) {
        case 1205:
            return Text("Certificate is not bound")();
        case 1340:
            return Text("Access server address is empty")();
        case 1343:
            return Text("Login is empty")();
        case 1501:
            return invalid_parameters();
        default:
            return cert_status(code);
    }
}

std::string profile_titled_status(int code) {
    return fill("Profile status: %s", {profile_status(code)});
}

std::string cert_status(int code) {
    switch (magnitude(code)) {
        case 0:
            return Text("Valid")();
        case 1015:
        case 1025:
        case 1030:
        case 1222:
            return Text("Revoked")();
        case 1012:
        case 1014:
        case 1024:
            return Text("Certificate chaining error")();
        case 1210:
        case 1211:
        case 1212:
            return Text("CRL required")();
        case 1023:
        case 1220:
            return Text("Expired or not yet valid")();
        case 1003:
        case 1087:
            return Text("Failed to load the private key")();
        case 1203:
        case 1221:
            return Text("Invalid")();
        case 1008:
            return Text("Failed to load from the storage")();
        case 1027:
            return Text("Invalid key usage")();
        case 1026:
        case 1053:
        case 1054:
        case 1055:
            return error_string(code);
        default:
            return Text("Unknown status")();
    }
}

std::string cert_titled_status(int code) {
    return fill("Certificate status: %s", {cert_status(code)});
}

std::string crl_status(int code) {
    switch (magnitude(code)) {
        case 0:
            return Text("Valid")();
        case 1210:
            return Text("Not found")();
        case 1211:
            return Text("Not yet valid")();
        case 1212:
            return Text("Needs update")();
        case 1214:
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
