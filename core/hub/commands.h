// The commands of HUI::SendCommand, each with the parameters that it takes (namespace Param).
//
// A parameter in brackets may be missing. Results are 0 or an error code of the message catalogue
// unless told otherwise. A command that needs more asks through the operations of HUI.
#pragma once

namespace UserInterface::Command {
enum : int {
    // Connections. Only the service makes them.
    Connect = 1,     // [Name: the default profile] [Password] [Pin] [StorePassword] [StorePin]
                     // [OfferToStore] [Address]. Returns when the tunnel is up.
    Disconnect = 2,  // [Name or Server: all of the user's]
    Statistics = 4,  // [Server]. Fills the bag's sessions, and its numbers with results.

    // Profiles
    AddProfile = 6,      // Name, [what the profile is to hold] [StorePassword] [MakeDefault]
                         // [WasStored] [CopyKey]
    DeleteProfile = 7,   // Name
    ModifyProfile = 8,   // Name, [NewName] [what changes] [CopyKey]
    ImportProfile = 17,  // ProfileFile, [FilePassword] [KeyPassword] [RasVersion]. Also answers
                         // -importedWithoutKey and -importedWithoutCertificate. After
                         // importedWithoutAuthorities, the profile is there, too.
    AddConnection = 18,  // Profile, Server, [Name] [TcpPort] [UdpPort] [Protocol] [Note] [Position]
                         // [ProxyAddress...]
    ModifyConnection = 19,  // Profile, Name, [the same but for the proxy]
    DeleteConnection = 20,  // Profile, Name
    SetParameters = 12,  // [Name: the default profile; empty: none] [Password] [Pin] [LocalPort...]
    ResetParameters = 13,  // nothing

    // Certificates, revocation lists and trusted servers
    AddCertificate = 9,        // CertPath or CertContent, [CertKind: "ca"] [User].
                               // Answers its index; 0 when the service has stored it.
    DeleteCertificates = 10,   // CertKind, at least one of CertIndex and SubjectName..., [User]
    AddTrustedServer = 15,     // CertPath, or Name and at least one of SubjectName...
    DeleteTrustedServer = 16,  // Name
    UpdateCrls = 22,           // [AwaitCrls]
    AppendCdps = 23,           // [CdpUrl...]
    RemoveCdps = 24,           // CdpUrl... or Position...
    ModifyCdps = 25,           // pairs of Position and CdpUrl, or of the old and the new CdpUrl

    // Private keys and stored passwords. The two that add a certificate answer its index.
    ChangeKeyPassword = 21,   // [Name, or KeyStorageType, KeyStoragePath and KeyIndex]
                              // [KeyPassword] [NewKeyPassword] [Pin] [StorePassword] [StorePin]
    ImportKey = 28,           // KeyStoragePath, KeyStorageType, KeyName, KeyPassword,
                              // TargetStoragePath, TargetStorageType, [NewKeyName] [RasVersion]
    AddKeyPair = 33,          // CertPath, KeyStoragePath: of the key file, TargetStoragePath,
                              // KeyStorageType, [KeyPassword] [Pin] [RasVersion]
    BindCertificate = 34,     // CertPath or CertContent, KeyStoragePath, KeyStorageType, KeyIndex,
                              // KeyPassword, [KeyName] [Pin] [RasVersion]
    DeletePasswords = 30,     // Name: what that profile has stored
    DeleteAllPasswords = 31,  // nothing

    // Settings
    SetProxy = 26,            // UseProxy... What is missing returns to its default.
    ResetProxyPassword = 35,  // nothing
    SetGeneralSettings = 27,  // [KeyWarningDays...]
    SetGuiSettings = 29,      // [ColorTheme...]
    SetTlsSettings = 32,      // [TlsCertSubject...]
    SaveTlsServer = 36,       // [TlsServerName] [TlsServerHost] [TlsServerId: an existing one]
    DeleteTlsServer = 38,     // TlsServerId

    // The log
    PrintEvents = 5,  // [LogCategory...] [LogStart] [LogEnd] [User]. Prints to standard output.
};
}  // namespace UserInterface::Command
