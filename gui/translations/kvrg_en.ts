<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en" sourcelanguage="en">
<context>
    <name>AddressField</name>
    <message>
        <source>Address can not be empty</source>
        <translation>Address cannot be empty</translation>
    </message>
</context>
<context>
    <name>CDPCertificatePage</name>
    <message>
        <source>Are you sure want to change CDP address?</source>
        <translation>Are you sure you want to change the CDP address?</translation>
    </message>
    <message>
        <source>Address already exist</source>
        <translation>Address already exists</translation>
    </message>
</context>
<context>
    <name>CertImportMasterPanel</name>
    <message>
        <source>Are you sure want to cancel certificate import?</source>
        <translation>Are you sure you want to cancel the certificate import?</translation>
    </message>
</context>
<context>
    <name>CertificateModel</name>
    <message>
        <source>Certificate successfuly imported</source>
        <translation>Certificate successfully imported</translation>
    </message>
    <message>
        <source>Root certificate successfuly imported</source>
        <translation>Root certificate successfully imported</translation>
    </message>
</context>
<context>
    <name>CertificateParamertersTab</name>
    <message>
        <source>Name middlename</source>
        <translation>Name, middle name</translation>
    </message>
    <message>
        <source>ORGRNIP</source>
        <translation>OGRNIP</translation>
    </message>
    <message>
        <source>Subejct type</source>
        <translation>Subject type</translation>
    </message>
    <message>
        <source>Natural person with power of attorney from judical person</source>
        <translation>Natural person with power of attorney from a legal entity</translation>
    </message>
    <message>
        <source>Judical person</source>
        <translation>Legal entity</translation>
    </message>
    <message>
        <source>Please fill in all the required fields. Note that the data in all the fields 
must be official without abbreviations</source>
        <translation>Please fill in all the required fields. Enter the data as they are
in official documents, without abbreviations</translation>
    </message>
</context>
<context>
    <name>CertificateSelectionTab</name>
    <message>
        <source>View</source>
        <translation>Browse</translation>
    </message>
</context>
<context>
    <name>CertificateSettingsTab</name>
    <message>
        <source>Request about adding other server certificates</source>
        <translation>Ask about adding other server certificates</translation>
    </message>
    <message>
        <source>CRL parametrs</source>
        <translation>CRL parameters</translation>
    </message>
    <message>
        <source>Block work when CRL expires after</source>
        <translation>Block connections when a CRL is out of date by</translation>
    </message>
    <message>
        <source>Verify the authenticity of certificates</source>
        <translation>Check certificates against CRLs</translation>
    </message>
</context>
<context>
    <name>CertificatesTab</name>
    <message>
        <source>Status CRL</source>
        <translation>CRL status</translation>
    </message>
</context>
<context>
    <name>ConfigurationSettingsTab</name>
    <message>
        <source>Exportation</source>
        <translation>Export</translation>
    </message>
    <message>
        <source>Importation</source>
        <translation>Import</translation>
    </message>
</context>
<context>
    <name>CryptoVendorTab</name>
    <message>
        <source>Keys using</source>
        <translation>Key usage</translation>
    </message>
    <message>
        <source>Cryptographic Service Provider</source>
        <translation>Request type</translation>
    </message>
</context>
<context>
    <name>ExtendedKeyAssignmentTab</name>
    <message>
        <source>Key appointment</source>
        <translation>Key usage</translation>
    </message>
    <message>
        <source>Key negotiation</source>
        <translation>Key agreement</translation>
    </message>
    <message>
        <source>EDS of software components</source>
        <translation>Signing software components</translation>
    </message>
</context>
<context>
    <name>GeneralSettingsTab</name>
    <message>
        <source>At system start</source>
        <translation>Start at log-in</translation>
    </message>
    <message>
        <source>Confirm reset connections</source>
        <translation>Confirm before breaking connections</translation>
    </message>
</context>
<context>
    <name>GetDefaultUserCertificateDialog</name>
    <message>
        <source>Issued to: </source>
        <translation>Issued by: </translation>
    </message>
</context>
<context>
    <name>GetUserCertificateDialog</name>
    <message>
        <source>Choose certificate for connect to the secured resource</source>
        <translation>Choose a certificate to connect to the protected resource</translation>
    </message>
</context>
<context>
    <name>ImportResult</name>
    <message>
        <source>You must fill key information in profile</source>
        <translation>You must fill in the key information in the profile</translation>
    </message>
</context>
<context>
    <name>KeyContainerSelectionTab</name>
    <message>
        <source>View</source>
        <translation>Browse</translation>
    </message>
</context>
<context>
    <name>KeyContainerTab</name>
    <message>
        <source>Overview</source>
        <translation>Browse</translation>
    </message>
</context>
<context>
    <name>OneTimePasswordDialog</name>
    <message>
        <source>Two-factor authentification</source>
        <translation>Two-factor authentication</translation>
    </message>
    <message>
        <source>Enter one time code for two-factor authentication</source>
        <translation>Enter the one-time code for two-factor authentication</translation>
    </message>
    <message>
        <source>Authentification code</source>
        <translation>Authentication code</translation>
    </message>
</context>
<context>
    <name>PagingBar</name>
    <message>
        <source>Qty: </source>
        <translation>Rows: </translation>
    </message>
</context>
<context>
    <name>PortField</name>
    <message>
        <source>Port number can not be empty</source>
        <translation>Port number cannot be empty</translation>
    </message>
</context>
<context>
    <name>ProfilesModel</name>
    <message>
        <source>Deleting passwords has been successfully done</source>
        <translation>Passwords have been deleted</translation>
    </message>
    <message>
        <source>Deleting password has been successfully done</source>
        <translation>Password has been deleted</translation>
    </message>
</context>
<context>
    <name>ProfilesPage</name>
    <message>
        <source>Server selecting</source>
        <translation>Server selection</translation>
    </message>
</context>
<context>
    <name>ProxyCredentialsInputDialog</name>
    <message>
        <source>Enter external proxy creditentials</source>
        <translation>Enter external proxy credentials</translation>
    </message>
</context>
<context>
    <name>ProxySettingsTab</name>
    <message>
        <source>Address can not be empty</source>
        <translation>Address cannot be empty</translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message>
        <source>Privileges escalating module not found</source>
        <translation>No program found that gives administrator rights</translation>
    </message>
</context>
<context>
    <name>QmlExecutor</name>
    <message>
        <source>Key сontainers will not be saved in configuration file.</source>
        <translation>Key containers will not be saved in configuration file.</translation>
    </message>
    <message>
        <source>Connection atttempt was cancelled by user</source>
        <translation>Connection attempt was cancelled by user</translation>
    </message>
    <message>
        <source>Touch identificator and hold it until a connection is established</source>
        <translation>Touch the reader with the identifier and hold it there until a connection is established</translation>
    </message>
    <message>
        <source>Certificate &quot;%1&quot; has been expired.</source>
        <translation>Certificate &quot;%1&quot; has expired.</translation>
    </message>
    <message>
        <source>Private key for certificate &quot;%1&quot; has been expired. Connection to RAS is unavailable. Contact your system administrator.</source>
        <translation>The private key of certificate &quot;%1&quot; has expired. You cannot connect to the access server. Contact your system administrator.</translation>
    </message>
    <message>
        <source>You should have keys to exported user certificated in removable media for completing the import process.</source>
        <translation>To complete an import, you need the keys of the exported user certificates on removable media.</translation>
    </message>
    <message>
        <source>%1 certificate private key expires in %2 day(s). You will not be able to connect to Access Server / TLS Server / protected resources! Please contact your system administrator.</source>
        <translation>The private key of certificate &quot;%1&quot; expires in %2 day(s). After that you cannot connect to the access server, TLS servers and protected resources. Contact your system administrator.</translation>
    </message>
    <message>
        <source>Would you like to import tls server list?</source>
        <translation>Would you like to import the TLS server list?</translation>
    </message>
</context>
<context>
    <name>Questions</name>
    <message>
        <source>User not administrator</source>
        <translation>This user is not an administrator</translation>
    </message>
</context>
<context>
    <name>RequestMasterPanel</name>
    <message>
        <source>Are you sure want to cancel certificate request creation?</source>
        <translation>Are you sure you want to cancel the certificate request?</translation>
    </message>
    <message>
        <source>Cryptographic provider</source>
        <translation>Request type</translation>
    </message>
</context>
<context>
    <name>StoredPasswordField</name>
    <message>
        <source>Password must be no less then %1 characters long</source>
        <translation>Password must be at least %1 characters long</translation>
    </message>
</context>
<context>
    <name>SubjectField</name>
    <message>
        <source>It is necessary to fill in</source>
        <translation>This field is required</translation>
    </message>
</context>
<context>
    <name>TlsResourcePanel</name>
    <message>
        <source>Port number can not be empty</source>
        <translation>Port number cannot be empty</translation>
    </message>
</context>
<context>
    <name>TlsResourcesPage</name>
    <message>
        <source>Make favorites</source>
        <translation>Add to favorites or remove</translation>
    </message>
</context>
<context>
    <name>TlsServerPanel</name>
    <message>
        <source>Editing server informationе</source>
        <translation>Editing server information</translation>
    </message>
</context>
<context>
    <name>TlsSettingsTab</name>
    <message>
        <source>Inspection frequency</source>
        <translation>Frequency of checks</translation>
    </message>
</context>
<context>
    <name>Tray</name>
    <message>
        <source>Wait for connection with server to be finalized</source>
        <translation>Wait until the connection has been closed</translation>
    </message>
</context>
<context>
    <name>UserCertImportDialog</name>
    <message>
        <source>Certificate will not be imported. You can import certificate manually later. Continue?</source>
        <translation>Skip this certificate? You can import it manually later.</translation>
    </message>
    <message>
        <source>Confirm</source>
        <translation>Skip</translation>
    </message>
    <message>
        <source>Stop import</source>
        <translation>Stop the whole import</translation>
    </message>
</context>
<context>
    <name>VpnSettingsTab</name>
    <message>
        <source>Completion mode</source>
        <translation>On exit</translation>
    </message>
</context>
<context>
    <name>iButton</name>
    <message>
        <source>Touch identificator...</source>
        <translation>Touch the reader with the identifier...</translation>
    </message>
</context>
</TS>
