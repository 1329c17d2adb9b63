// The form of a certificate request, from the subject to the files.
//
// It is also an entropy model, and collects entropy first. Then writing `keyPassword` makes the key
// and the request, so never bind that property; message() tells what came of it.
#pragma once

#include <QByteArray>
#include <QString>
#include <string>

#include "core/keys/keystorage.h"
#include "core/request/certrequestdata.h"
#include "gui/shared/entropymodel.h"
#include "gui/shared/texts.h"

// A property with its accessors, over a field of the request's data. The screens call the function
// that resets it.

/// `read` is what is made of a text that is written. A NOTIFY may follow.
#define TEXT(name, Name, read, ...)                                                  \
    Q_PROPERTY(QString name READ name WRITE set##Name RESET reset##Name __VA_ARGS__) \
public:                                                                              \
    QString name() const {                                                           \
        return qt(data_.name);                                                       \
    }                                                                                \
    void set##Name(const QString& text) {                                            \
        data_.name = read(text);                                                     \
    }                                                                                \
    Q_INVOKABLE void reset##Name() {                                                 \
        kvr::wipe(data_.name);                                                       \
    }

#define VALUE(type, name, Name, field, resetName, usual)            \
    Q_PROPERTY(type name READ name WRITE set##Name RESET resetName) \
public:                                                             \
    type name() const {                                             \
        return data_.field;                                         \
    }                                                               \
    void set##Name(type value) {                                    \
        data_.field = value;                                        \
    }                                                               \
    Q_INVOKABLE void resetName() {                                  \
        data_.field = usual;                                        \
    }

/// What the key may be used for: a bit of the key usage, or the name of an extended one.
#define USAGE(name, Name, resetName, usage, usual)                                       \
    Q_PROPERTY(bool name READ name WRITE set##Name RESET resetName NOTIFY name##Changed) \
public:                                                                                  \
    bool name() const {                                                                  \
        return isFor(usage);                                                             \
    }                                                                                    \
    void set##Name(bool wanted) {                                                        \
        use(usage, wanted);                                                              \
    }                                                                                    \
    Q_INVOKABLE void resetName() {                                                       \
        if (resetUsage(usage, usual)) emit name##Changed();                              \
    }                                                                                    \
    Q_SIGNAL void name##Changed();

class RequestModel : public EntropyModel {
    Q_OBJECT

    // The subject
    Q_PROPERTY(QString commonName READ commonName WRITE setCommonName RESET resetCommonName)
    TEXT(surname, Surname, trimmed)
    TEXT(givenName, GivenName, trimmed)
    TEXT(position, Position, trimmed)
    TEXT(organizationName, OrganizationName, trimmed)
    TEXT(organizationUnitName, OrganizationUnitName, trimmed)
    TEXT(countryName, CountryName, exact)
    TEXT(stateName, StateName, trimmed)
    TEXT(localityName, LocalityName, trimmed)
    TEXT(streetAddress, StreetAddress, trimmed)
    TEXT(email, Email, exact)
    TEXT(inn, Inn, exact)
    TEXT(snils, Snils, exact)
    TEXT(ogrn, Ogrn, exact)
    TEXT(ogrnip, Ogrnip, exact)
    VALUE(int, subjectType, SubjectType, subjectType, resetSubjectType, 1)  // see CertRequestData

    // What the certificate is for
    VALUE(int, ras, Ras, rasVersion, resetRasVersion, 4)  // the gateway's generation, 3 or 4
    VALUE(int, provider, Provider, provider, resetProvider, 1)
    USAGE(eSignature, ESignature, resetESignature, 0x80, true)
    USAGE(nonRepudiation, NonRepudiation, resetNonRepudiation, 0x40, true)
    USAGE(encryptKeys, EncryptKeys, resetEencryptKeys, 0x20, true)
    USAGE(dataEncryption, DataEncryption, resetDataEncryption, 0x10, true)
    USAGE(keyAgreement, KeyAgreement, resetKeyAgreement, 0x08, true)
    USAGE(signatureVerification, SignatureVerification, resetSignatureVerification, 0x04, false)
    USAGE(crlSignatureVerification, CrlSignatureVerification, resetCrlSignatureVerification, 0x02,
          false)
    USAGE(encrNegotiatiatingKeys, EncrNegotiatiatingKeys, resetEncrNegotiatiatingKeys, 0x01, false)
    USAGE(decryptionNegotiatiatingKeys, DecryptionNegotiatiatingKeys,
          resetDecryptionNegotiatiatingKeys, 0x8000, false)
    USAGE(serverAuthentication, ServerAuthentication, resetServerAuthentication, "serverAuth",
          false)
    USAGE(clientAuthentication, ClientAuthentication, resetClientAuthentication, "clientAuth", true)
    USAGE(emailProtection, EmailProtection, resetEmailProtection, "emailProtection", false)
    USAGE(signatureTimestampLabels, SignatureTimestampLabels, resetSignatureTimestampLabels,
          "timeStamping", false)
    USAGE(eSignatureSoftComponent, ESignatureSoftComponent, resetESignatureSoftComponent,
          "codeSigning", false)
    USAGE(ocspResponses, OcspResponses, resetOcspResponses, "OCSPSigning", false)

    // Where the key goes. Its name is proposed when the common name is written.
    TEXT(kcName, KcName, exact, NOTIFY kcNameChanged)
    VALUE(int, ksType, KsType, ksType, resetKsType, KeyStorage::FS)
    Q_PROPERTY(QByteArray ksPath READ ksPath WRITE setKsPath RESET resetKsPath)
    TEXT(rutokenPin, RutokenPin, exact)  // of any token
    Q_PROPERTY(QString keyPassword READ keyPassword WRITE setKeyPassword RESET resetKeyPassword)
    Q_PROPERTY(int keyAlgorithm READ keyAlgorithm WRITE setKeyAlgorithm RESET resetKeyAlgorithm
                   NOTIFY keyAlgorithmChanged)

    // The files
    Q_PROPERTY(QString requestFileName READ requestFileName WRITE setRequestFileName RESET
                   resetRequestFileName)
    VALUE(bool, pemForm, PemForm, pemForm, resetPemForm, false)
    VALUE(bool, printableForm, PrintableForm, printableForm, resetPrintableForm, false)
    TEXT(printableFormName, PrintableFormName, exact, NOTIFY printableFormNameChanged)

public:
    enum KeyAlgorithm { GOST_R_3410_2012_256 = 1, GOST_R_3410_2012_512 = 2 };
    Q_ENUM(KeyAlgorithm)

    using EntropyModel::EntropyModel;

    QString commonName() const { return qt(data_.commonName); }
    void setCommonName(const QString& text);
    Q_INVOKABLE void resetCommonName() { data_.commonName.clear(); }

    QByteArray ksPath() const { return data_.ksPath.c_str(); }
    void setKsPath(const QByteArray& path) { data_.ksPath = path.toStdString(); }
    Q_INVOKABLE void resetKsPath() { data_.ksPath.clear(); }

    QString keyPassword() const { return qt(data_.keyPassword); }
    void setKeyPassword(const QString& password);
    Q_INVOKABLE void resetKeyPassword() { kvr::wipe(data_.keyPassword); }

    int keyAlgorithm() const { return data_.keyAlgorithm; }
    void setKeyAlgorithm(int algorithm);
    void resetKeyAlgorithm() { setKeyAlgorithm(GOST_R_3410_2012_256); }

    QString requestFileName() const { return qt(data_.requestFileName); }
    void setRequestFileName(const QString& path);  // an empty one changes nothing
    Q_INVOKABLE void resetRequestFileName() { data_.requestFileName.clear(); }

    /// Whether the last try made a request. After a full disk the next may.
    Q_INVOKABLE bool isMade() const { return isMade_; }
    Q_INVOKABLE bool isFileExist(const QString& path) const;
    Q_INVOKABLE QString homeDir() const;
    /// Collections of too low a quality, again and again: from now on there are none on this
    /// machine.
    Q_INVOKABLE void disableEntropy();

signals:
    void message(QString text);
    void kcNameChanged(QString kcName);
    void printableFormNameChanged(QString printableFormName);
    void keyAlgorithmChanged(int algorithm);
    void showIButtonRequest(QString text);
    void closeIButtonRequest();

private:
    static std::string trimmed(const QString& text) { return text.simplified().toStdString(); }
    static kvr::WipedText exact(const QString& text) { return plain(text); }

    bool isFor(int usage) const { return data_.keyUsage & usage; }
    bool isFor(const char* usage) const;
    void use(int usage, bool wanted);
    void use(const char* usage, bool wanted);
    /// Whether that is to be told.
    bool resetUsage(int usage, bool usual);
    bool resetUsage(const char* usage, bool usual);

    void generate();

    CertRequestData data_;
    bool isMade_ = false;
};

#undef TEXT
#undef VALUE
#undef USAGE
