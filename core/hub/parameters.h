// What a command is told, and what some commands answer: values under numbers.
#pragma once

#include <list>
#include <string>

#include "common/api.h"
#include "common/wipe.h"
#include "core/hub/sessionstate.h"

namespace UserInterface {

using ParameterType = int;

/// The numbers. Texts unless the comment says otherwise; "present": its value is not looked at.
/// core/hub/commands.h tells which command takes which.
namespace Param {
enum : ParameterType {
    // Profiles
    MakeDefault = 2,  // present
    Name = 3,         // of a profile; of a connection where Profile names the profile
    NewName = 4,      // renames a profile
    Server = 6,       // address of the gateway
    Password = 7,     // for a connection
    Profile = 64,     // name
    RasVersion = 57,  // number: 3 or 4, the gateway's generation
    AuthType = 60,    // number: 0 with a certificate, 1 with login and password
    Login = 58,
    LoginPassword = 59,
    ProfileFile = 62,  // path of a profile to import
    FilePassword = 63,
    WasStored = 61,  // present: another store had this profile, so its texts are taken as they are
    StorePassword = 84,  // present, once a connection succeeds
    OfferToStore = 85,   // present: the question for the key's password offers that
    StorePin = 86,       // present
    Address = 87,        // number: which connection of the profile to try; -1 or absent: all
    Result = 44,         // number: a result that the service reported

    // Gateway connections of a profile
    TcpPort = 65,  // number
    UdpPort = 66,  // number
    Note = 67,
    Protocol = 68,  // number: 1 TCP, 0 UDP
    Position = 71,  // number, from 1: place in the profile's list, or in that of CRL addresses

    // Connection parameters of a profile, or of all that set none themselves. Numbers but for the
    // first.
    LocalAddress = 34,
    ServerPort = 35,
    LocalPort = 36,
    Mtu = 37,
    LogTraffic = 38,
    ReconnectOnLoss = 39,
    ConnectTryInterval = 40,  // seconds
    ConnectTryCount = 41,
    DisconnectOnTimeout = 42,  // seconds
    DisableUnprotected = 43,
    KeyStorage = 45,  // text: name of the default storage

    // Certificates, revocation lists and trusted servers
    User = 8,      // whose store, or whose log records
    CertKind = 9,  // "user", "as" (of a gateway), "ca" or "crl"
    CertPath = 10,
    CertContent = 11,  // DER in Base64
    CertIndex = 12,    // in its store: in hexadecimal for a profile, in decimal to delete it
    SubjectName = 23,
    SubjectOrganization = 24,
    SubjectUnit = 25,
    SubjectCountry = 26,
    SubjectState = 27,
    SubjectLocality = 28,
    SubjectStreet = 29,
    IssuerName = 30,
    IssuerOrganization = 31,
    Valid = 32,      // present: only what has not expired
    Expired = 33,    // present: only what has
    CdpUrl = 70,     // where a revocation list is published
    AwaitCrls = 82,  // present: wait until the lists are loaded

    // Private keys: where one is, or where it goes
    KeyStoragePath = 13,
    KeyStorageType = 18,  // number: StorageType
    KeyIndex = 16,        // number
    KeyName = 14,
    NewKeyName = 15,
    KeyPassword = 17,
    NewKeyPassword = 69,
    CopyKey = 83,            // present: a removable disk's key is copied to the user's own storage
    Pin = 56,                // of a token
    TargetStoragePath = 79,  // these three: the storage that an imported key goes to
    TargetStoragePin = 80,
    TargetStorageType = 81,  // number

    // The log
    LogCategory = 19,  // "EMERGENCY" to "DEBUG"; may be given several times
    LogStart = 21,     // as 31.12.2024:23:59:59, local time; this one and the next
    LogEnd = 22,

    // The proxy. The first two and UseSessionCredentials are numbers that mean yes or no.
    UseProxy = 46,
    UseSystemProxy = 47,
    ProxyAddress = 48,
    ProxyPort = 49,  // number
    ProxyExceptions = 50,
    UseSessionCredentials = 51,
    ProxyAuthType = 52,
    ProxyDomain = 53,
    ProxyLogin = 54,
    ProxyPassword = 55,

    // General settings: numbers
    KeyWarningDays = 72,
    CertWarningDays = 73,
    AskForAddingCert = 74,
    CheckAgainstCrl = 75,
    CrlAllowedDays = 76,
    CrlAutoUpdate = 77,
    CrlUpdateHours = 78,

    // Preferences of the graphical client: numbers
    ColorTheme = 88,
    AutoConnect = 89,
    AutoDisconnect = 90,
    MinimizeOnStart = 91,
    AutoStart = 93,
    ConfirmReset = 94,
    GuiUseMagma = 95,
    GuiUseGrasshopper = 96,

    // TLS gateways: numbers but for the first two and the last three
    TlsCertSubject = 97,
    TlsCertSerial = 98,
    TlsUseProxy = 99,
    TlsPort = 100,
    TlsSelfTest = 101,
    TlsTunneledApplications = 102,
    TlsNotifyLaunch = 103,
    TlsValidateCert = 104,
    TlsAutoUpdate = 105,
    TlsUpdateHours = 106,
    TlsTimeout = 107,  // seconds
    TlsMaxAttempts = 108,
    TlsProtocol = 109,  // TlsProtocolCode
    TlsSetCiphers = 110,
    TlsUseMagma = 111,
    TlsUseGrasshopper = 112,
    TlsSimpleMode = 113,
    TlsServerId = 125,  // decimal
    TlsServerName = 126,
    TlsServerHost = 127,
};
}  // namespace Param

struct StringParameter {
    ParameterType id;
    std::string value;

    ~StringParameter() { kvr::wipe(value); }  // many are secrets
    bool operator==(const StringParameter& other) const { return id == other.id; }
};

struct DigitalParameter {
    ParameterType id;
    std::int32_t value;
};

/// A number may stand in both lists, and several times. What is called "the" value is the first.
struct KVR_API ParameterBag {
    std::list<StringParameter> strings;
    std::list<DigitalParameter> numbers;
    std::list<session_state> sessions;  // from the command Statistics

    /// Replaces the first value under this number, or appends one.
    void setParam(ParameterType id, const std::string& value);
    void setParam(ParameterType id, std::int32_t value);
    /// Adds a value to those that stand under the number already.
    void appendStringParameter(ParameterType id, const std::string& value) {
        strings.push_back({id, value});
    }
    void delParam(ParameterType id);  // all values

    bool isParamExists(ParameterType id) const;
    /// Empty when there is none. Secrets are read in place: no copy of them stays behind.
    const std::string& getStrValue(ParameterType id) const;
    std::int32_t getIntValue(ParameterType id, std::int32_t otherwise = -1) const;
    /// Whether one of the numbers under this one is that value.
    bool isParamEqual(ParameterType id, std::int32_t value) const;

    /// Most commands heed the last value where there are several.
    const std::string& lastStrValue(ParameterType id) const;
    std::int32_t lastIntValue(ParameterType id, std::int32_t otherwise = -1) const;
};

}  // namespace UserInterface
