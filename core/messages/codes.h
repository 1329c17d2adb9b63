// Results that functions return and that messages explain (core/messages/result.h). 0 is success.
//
// Some answer the positive number, as their callers expect it: -result::requestNotMade.
// The numbers are told to the service and are the exit codes of programs, so they never change.
#pragma once

namespace kvr::result {

// The system's own error numbers, where they say what happened
inline constexpr int accessDenied = -1;
inline constexpr int fileNotFound = -2;
inline constexpr int needsRoot = -13;
inline constexpr int unknownError = -14;
inline constexpr int busy = -16;
inline constexpr int alreadyExists = -17;
inline constexpr int invalidParameters = -22;

// Profiles, names and files
inline constexpr int logNotRead = -1000;
inline constexpr int invalidUserName = -1001;
inline constexpr int passwordTooLong = -1002;
inline constexpr int keyStorageNotFound = -1003;
inline constexpr int profileNotFound = -1004;
inline constexpr int certificateNotStored = -1005;
inline constexpr int noSuchProfile = -1006;
inline constexpr int configurationNotRead = -1007;
inline constexpr int certificateStoreError = -1008;
inline constexpr int keyNotWritten = -1009;
inline constexpr int requestNotWritten = -1010;

// The gateway's certificate
inline constexpr int gatewayNotAllowed = -1011;
inline constexpr int invalidGatewayChain = -1012;
inline constexpr int gatewayCertificateExpired = -1013;
inline constexpr int gatewayChainCorrupt = -1014;
inline constexpr int gatewayCertificateRevoked = -1015;
inline constexpr int invalidGatewayKeyUsage = -1016;
inline constexpr int gatewayNotAuthentic = -1017;

// The user's certificate
inline constexpr int timedOut = -1022;
inline constexpr int certificateExpired = -1023;
inline constexpr int authorityNotFound = -1024;
inline constexpr int certificateRevoked = -1025;
inline constexpr int certificateCheckFailed = -1026;
inline constexpr int invalidKeyUsage = -1027;
inline constexpr int namedByRevocationList = -1030;

// Connections and private keys
inline constexpr int connectionFailed = -1034;
inline constexpr int systemError = -1035;
inline constexpr int invalidMtu = -1037;
inline constexpr int keyDataNotRead = -1038;
inline constexpr int entryNotFound = -1039;
inline constexpr int keyNotGenerated = -1040;
inline constexpr int keyPeriodUnknown = -1053;
inline constexpr int keyNotYetValid = -1054;
inline constexpr int keyExpired = -1055;
inline constexpr int keyOfAnotherCertificate = -1056;
inline constexpr int serviceUnavailable = -1080;
inline constexpr int randomNotReady = -1081;
inline constexpr int selfTestFailed = -1082;
inline constexpr int userCertificateNotLoaded = -1083;
inline constexpr int keyStoragesNotListed = -1084;
inline constexpr int keyNotLoaded = -1085;
inline constexpr int wrongKeyPassword = -1086;
inline constexpr int keyStorageNotOpened = -1087;
inline constexpr int rootCertificateNotLoaded = -1088;
inline constexpr int noDefaultProfile = -1089;
inline constexpr int noDefaultPassword = -1090;
inline constexpr int requestNotMade = -1094;
inline constexpr int printableFormNotMade = -1095;
inline constexpr int noRoomForKey = -1096;
inline constexpr int idNotFound = -1097;
inline constexpr int certificateNotLoaded = -1098;
inline constexpr int addressTooLong = -1099;

// What a profile's texts may not hold
inline constexpr int forbiddenInProfileName = -1100;
inline constexpr int forbiddenInProxyAuth = -1101;
inline constexpr int forbiddenInProxyLogin = -1102;
inline constexpr int forbiddenInProxyPassword = -1103;
inline constexpr int forbiddenInAddress = -1104;
inline constexpr int forbiddenInProxyAddress = -1105;

// Keys and passwords
inline constexpr int keyNotSaved = -1110;
inline constexpr int keyInfoNotLoaded = -1120;
inline constexpr int invalidKeyInfo = -1121;
inline constexpr int keyPasswordExpired = -1122;
inline constexpr int keyPasswordNotSupported = -1123;
inline constexpr int keyPasswordNotChanged = -1124;
inline constexpr int defaultPasswordNotSaved = -1140;
inline constexpr int forbiddenInPassword = -1150;
inline constexpr int wrongPassword = -1151;
inline constexpr int noPassword = -1152;
inline constexpr int noStoredPasswords = -1153;
inline constexpr int authenticationFailed = -1154;
inline constexpr int wrongOneTimePassword = -1155;
inline constexpr int passwordTooWeak = -1160;

// Users, certificates and revocation lists
inline constexpr int usersUnknown = -1200;
inline constexpr int otherUserConnected = -1201;
inline constexpr int userChanged = -1202;
inline constexpr int invalidCertificate = -1203;
inline constexpr int certificateInUse = -1204;
inline constexpr int certificateNotBound = -1205;
inline constexpr int crlNotFound = -1210;
inline constexpr int crlNotYetValid = -1211;
inline constexpr int crlOutdated = -1212;
inline constexpr int invalidCrl = -1213;
inline constexpr int crlIssuerNotFound = -1214;
inline constexpr int authorityExpired = -1220;
inline constexpr int invalidAuthority = -1221;
inline constexpr int authorityRevoked = -1222;

// Imported profiles, and what a profile lacks
inline constexpr int profileNotImported = -1300;
inline constexpr int noProfileInFile = -1302;
inline constexpr int noKeyInFile = -1303;
inline constexpr int invalidProfileFile = -1304;
inline constexpr int unknownFileFormat = -1305;
inline constexpr int unknownGatewayVersion = -1306;
inline constexpr int tooManyAttempts = -1307;
inline constexpr int noAddress = -1340;
inline constexpr int importedWithoutKey = -1341;
inline constexpr int noLogin = -1343;
inline constexpr int importedWithoutAuthorities = -1344;
inline constexpr int importedWithoutCertificate = -1345;

// Encryption, connections and values
inline constexpr int cryptoNotReady = -1350;
inline constexpr int notEncrypted = -1351;
inline constexpr int notDecrypted = -1352;
inline constexpr int connectionNotFound = -1400;
inline constexpr int stillConnecting = -1401;
inline constexpr int nothingChanged = -1500;
inline constexpr int invalidValue = -1501;

// Randomness
inline constexpr int varnakNotRead = -1600;
inline constexpr int varnakNotReached = -1601;
inline constexpr int poorEntropy = -1602;
inline constexpr int firmwareNotWritten = -1603;
inline constexpr int firmwareEntryNotWritten = -1604;
inline constexpr int firmwareNotRead = -1605;
inline constexpr int firmwareNotReached = -1606;
inline constexpr int firmwareFull = -1607;
inline constexpr int entropyDisabled = -1608;
inline constexpr int noEntropy = -1609;

// The rest
inline constexpr int noCommonSection = -1700;
inline constexpr int noAuthoritiesInFile = -1800;
inline constexpr int invalidKeyFormat = -1900;
inline constexpr int gatewayNotReached = -2000;
inline constexpr int terminatedByUser = -3000;

}  // namespace kvr::result
