import QtQml 2.15

EntropyModel {
    id: model

    enum KeyAlgorithm { GOST_R_3410_2012_256 = 1, GOST_R_3410_2012_512 }

    signal message(string text)

    property int ras: 3
    property int provider: 1
    property int subjectType: 1
    property int keyAlgorithm: 1
    property int ksType: 4
    property string ksPath
    property string rutokenPin
    property bool pemForm: false
    property bool printableForm: false
    property string printableFormName
    property string requestFileName
    property string kcName
    property string keyPassword

    property string commonName
    property string surname
    property string givenName
    property string countryName
    property string stateName
    property string localityName
    property string streetAddress
    property string organizationName
    property string organizationUnitName
    property string position
    property string email
    property string inn
    property string snils
    property string ogrn
    property string ogrnip

    property bool eSignature
    property bool nonRepudiation
    property bool encryptKeys
    property bool dataEncryption
    property bool keyAgreement
    property bool signatureVerification
    property bool crlSignatureVerification
    property bool encrNegotiatiatingKeys
    property bool decryptionNegotiatiatingKeys
    property bool serverAuthentication
    property bool emailProtection
    property bool clientAuthentication
    property bool signatureTimestampLabels
    property bool eSignatureSoftComponent
    property bool ocspResponses

    property var files: []
    property string problem  // of the next requests

    function homeDir() { return "/home/ivanov" }
    function isMade() { return !problem }
    function isFileExist(path) { return files.includes(path) }

    onCommonNameChanged: kcName = commonName && commonName + " (01-02-2031 10:00:00)"
    onKeyPasswordChanged: {
        if (!keyPassword) return
        if (problem) return message(problem)
        message("Certificate request has been successfully created\nPath to request file " + requestFileName)
        if (printableForm) message("Certificate request has been successfully created\n"
                                   + "Printable form for the certificate request has been successfully created\n"
                                   + "Path to request file " + requestFileName)
    }

    function resetCommonName() { commonName = "" }
    function resetSurname() { surname = "" }
    function resetGivenName() { givenName = "" }
    function resetCountryName() { countryName = "" }
    function resetStateName() { stateName = "" }
    function resetLocalityName() { localityName = "" }
    function resetStreetAddress() { streetAddress = "" }
    function resetOrganizationName() { organizationName = "" }
    function resetOrganizationUnitName() { organizationUnitName = "" }
    function resetPosition() { position = "" }
    function resetEmail() { email = "" }
    function resetInn() { inn = "" }
    function resetSnils() { snils = "" }
    function resetOgrn() { ogrn = "" }
    function resetOgrnip() { ogrnip = "" }
    function resetKcName() { kcName = "" }
    function resetRequestFileName() { requestFileName = "" }
    function resetKsPath() { ksPath = "" }
    function resetKeyPassword() { keyPassword = "" }
    function resetRutokenPin() { rutokenPin = "" }
    function resetPrintableFormName() { printableFormName = "" }
    function resetESignature() { eSignature = true }
    function resetNonRepudiation() { nonRepudiation = true }
    function resetEencryptKeys() { encryptKeys = true }
    function resetDataEncryption() { dataEncryption = true }
    function resetKeyAgreement() { keyAgreement = true }
    function resetClientAuthentication() { clientAuthentication = true }
    function resetSignatureVerification() { signatureVerification = false }
    function resetCrlSignatureVerification() { crlSignatureVerification = false }
    function resetEncrNegotiatiatingKeys() { encrNegotiatiatingKeys = false }
    function resetDecryptionNegotiatiatingKeys() { decryptionNegotiatiatingKeys = false }
    function resetServerAuthentication() { serverAuthentication = false }
    function resetEmailProtection() { emailProtection = false }
    function resetSignatureTimestampLabels() { signatureTimestampLabels = false }
    function resetESignatureSoftComponent() { eSignatureSoftComponent = false }
    function resetOcspResponses() { ocspResponses = false }
    function resetPrintableForm() { printableForm = false }
    function resetPemForm() { pemForm = false }
    function resetProvider() { provider = 1 }
    function resetRasVersion() { ras = 4 }
    function resetKsType() { ksType = 2 }
}
