/*
 * Holds an X.509 certificate and answers questions about it, and makes new RSA certificates.
 * Loading leads to take(), which stores the certificate together with its DER, PEM, serial number
 * and fingerprint, or nothing at all. The getters read from the stored certificate and have a
 * fixed result when there is none. A table of attributes drives both the filling and the printing
 * of a Description, so the two cannot drift apart. The generators share one function, which adds
 * the extensions before it signs.
 */
#include "k4proto/certificates/cert.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <chrono>
#include <ctime>

#include "common/base64.h"
#include "k4proto/certificates/names.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/log.h"

namespace crypto {

using osslwrap::content, osslwrap::extension;

namespace {

// UTF-8 is copied as it is, other string types are converted. A text that cannot be converted
// becomes an empty one.
std::string utf8(const ASN1_STRING* string) {
    if (ASN1_STRING_type(string) == V_ASN1_UTF8STRING) return content<std::string>(string);
    unsigned char* text = nullptr;
    const int length = ASN1_STRING_to_UTF8(&text, string);
    if (length < 0) return {};
    const std::string result(text, text + length);
    // OpenSSL allocated the converted text, and the caller has to free it.
    OPENSSL_free(text);
    return result;
}

/// The first attribute of its kind.
std::string find(const X509_NAME* name, int nid) {
    // With -1 the search starts at the first entry. A negative result means that there is none,
    // and the text is empty.
    const int at = X509_NAME_get_index_by_NID(name, nid, -1);
    if (at < 0) return {};
    return utf8(X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, at)));
}

// The last argument asks for digits even where OpenSSL knows a name: 1.2.840.113549.1.1.11, not
// sha256WithRSAEncryption. More than 127 characters are cut off.
std::string dotted(const ASN1_OBJECT* object) {
    char text[128] = "";
    OBJ_obj2txt(text, sizeof text, object, 1);
    return text;
}

// Certificate times are UTC, hence timegm() and not mktime(), which would apply the local zone. A
// time that cannot be read gives -1.
std::int64_t seconds(const ASN1_TIME* time) {
    std::tm utc;
    return ASN1_TIME_to_tm(time, &utc) ? timegm(&utc) : -1;
}

/// Signs a certificate for a new key. Without an issuer it is its own.
bool generate(X509** certificate, EVP_PKEY** key, const std::string& commonName,
              const X509_NAME* issuer, int bits, int serial, int days,
              std::initializer_list<std::pair<int, std::string>> extensions) {
    osslwrap::ensureOpenssl();
    // These own only what is made here. Objects that the caller passed in stay the caller's, and
    // an early return frees just the new ones.
    osslwrap::Certificate newCertificate(*certificate ? nullptr : X509_new());
    osslwrap::Key newKey(*key ? nullptr : EVP_PKEY_new());
    X509* const made = *certificate ? *certificate : newCertificate.get();
    // The key generator takes the address of this pointer and fills the key it already points to,
    // instead of allocating one.
    EVP_PKEY* pair = *key ? *key : newKey.get();
    const osslwrap::Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> rsa(
        EVP_PKEY_CTX_new_id(EVP_PKEY_RSA, nullptr));
    if (!made || !pair || !rsa || EVP_PKEY_keygen_init(rsa.get()) != 1 ||
        EVP_PKEY_CTX_set_rsa_keygen_bits(rsa.get(), bits) != 1 ||
        EVP_PKEY_keygen(rsa.get(), &pair) != 1)
        return false;

    X509_NAME* const subject = X509_get_subject_name(made);
    // The number 2 stands for version 3, which extensions require. The validity begins now and
    // lasts the given days.
    if (!X509_set_version(made, 2) || !ASN1_INTEGER_set(X509_get_serialNumber(made), serial) ||
        !X509_gmtime_adj(X509_getm_notBefore(made), 0) ||
        !X509_time_adj_ex(X509_getm_notAfter(made), days, 0, nullptr) ||
        !X509_set_pubkey(made, pair) ||
        osslwrap::x509NameAddEntryByTxt(subject, "C", MBSTRING_ASC, "RU") != 0 ||
        osslwrap::x509NameAddEntryByTxt(subject, "CN", MBSTRING_ASC, commonName) != 0 ||
        !X509_set_issuer_name(made, issuer ? issuer : subject))
        return false;
    // Between the public key and the signature: the "hash" of a subject key identifier is computed
    // from the key, and the signature covers the extensions.
    for (const auto& [nid, value] : extensions) x509Cert::add_ext(made, nid, value.c_str());
    if (!X509_sign(made, pair, EVP_sha256())) return false;

    // Handed over only after everything succeeded, so after a failure the caller's empty pointers
    // are still empty.
    if (newCertificate) *certificate = newCertificate.release();
    if (newKey) *key = newKey.release();
    return true;
}

}  // namespace

const std::array<Attribute, 16>& attributes() {
    // Built at the first call. The row without a label is passed over by both users of the table,
    // so describe() does not touch that field.
    static const std::array<Attribute, 16> table{{
        {"commonName: ", NID_commonName, &Description::commonName},
        {"country: ", NID_countryName, &Description::country},
        {"locality: ", NID_localityName, &Description::locality},
        {"stateOrProvince: ", NID_stateOrProvinceName, &Description::stateOrProvince},
        {"organization: ", NID_organizationName, &Description::organization},
        {"orgUnit: ", NID_organizationalUnitName, &Description::orgUnit},
        {"email: ", NID_pkcs9_emailAddress, &Description::email},
        {"surname: ", NID_surname, &Description::surname},
        {"givenName: ", NID_givenName, &Description::givenName},
        {"title: ", NID_title, &Description::title},
        {"streetAddress: ", NID_streetAddress, &Description::streetAddress},
        {"SNILS: ", NID_SNILS, &Description::SNILS},
        {"OGRN ", NID_OGRN, &Description::OGRN},
        {"INN: ", NID_INN, &Description::INN},
        {"OGRNIP: ", osslwrap::ogrnipNid(), &Description::OGRNIP},
        {nullptr, NID_description, &Description::description},
    }};
    return table;
}

// Writes every labelled field, also an empty one, so a line has all the labels in the same order:
// "commonName: Ivan country: RU " and so on.
std::string Description::toString() const {
    std::string line;
    for (const auto& [label, nid, value] : attributes())
        if (label) line += label + this->*value + ' ';
    return line + "\r\n";
}

// Overwrites each labelled field. An attribute that the name lacks leaves an empty text and not an
// old value.
void describe(const X509_NAME* name, Description& description) {
    for (const auto& [label, nid, value] : attributes())
        if (label) description.*value = find(name, nid);
}

// ---- loading

x509Cert::x509Cert(X509* certificate) {
    // The DER has to be made first, since the next line gives the certificate away. This object
    // owns it from then on, and it is freed if take() refuses it.
    std::vector<char> der;
    osslwrap::exportToDer(certificate, der);
    take(osslwrap::Certificate(certificate), std::move(der));
}

// Tries the bytes as DER and then as PEM, so the caller need not know which they are.
bool x509Cert::load(const std::vector<char>& bytes) {
    return loadDer(bytes) || loadPem(bytes);
}

bool x509Cert::loadDer(const std::vector<char>& bytes) {
    // An object that already has a certificate keeps it and reports success without looking at the
    // new bytes.
    return isValid() || take(osslwrap::Certificate(osslwrap::getX509(bytes)), bytes);
}

bool x509Cert::loadPem(const std::vector<char>& bytes) {
    // PEM is only a wrapping: once it is removed, the same path as for DER is taken.
    return loadDer(kvr::convertPEMtoDER({bytes.begin(), bytes.end()}));
}

bool x509Cert::take(osslwrap::Certificate certificate, std::vector<char> der) {
    // A SHA-1 digest has 20 bytes.
    std::array<unsigned char, 20> digest;
    std::string pem;
    // Everything that can fail is done before the first member changes, so a refused certificate
    // leaves the object as it was.
    if (!certificate || !X509_digest(certificate.get(), EVP_sha1(), digest.data(), nullptr) ||
        !osslwrap::exportToPem(certificate.get(), pem))
        return false;
    cert_ = std::move(certificate);
    der_ = std::move(der);
    pem_ = std::move(pem);
    // Kept as a copy, because getSerial() returns a reference, which without a certificate leads
    // to an empty vector.
    serial_ = content<std::vector<char>>(X509_get0_serialNumber(cert_.get()));
    fingerprint_.assign(digest.begin(), digest.end());
    return true;
}

// ---- what it says

bool x509Cert::info(Description& subject, Description& issuer) const {
    if (!cert_) {
        k4proto::log::error("x509Cert info, cert not valid");
        return false;
    }
    // Both descriptions are filled from the names by the same table; without a certificate they
    // stay untouched.
    describe(X509_get_subject_name(cert_.get()), subject);
    describe(X509_get_issuer_name(cert_.get()), issuer);
    return true;
}

const X509_NAME* x509Cert::getRawIssuerName() const {
    return cert_ ? X509_get_subject_name(cert_.get()) : nullptr;
}

const std::vector<char>& x509Cert::getSerial() const {
    if (!cert_) k4proto::log::error("x509Cert getSerial, cert not valid");
    return serial_;
}

// Seconds since 1970. The -1 means no certificate or an unreadable time.
std::int64_t x509Cert::validNotBefore() const {
    return cert_ ? seconds(X509_get0_notBefore(cert_.get())) : -1;
}
std::int64_t x509Cert::validNotAfter() const {
    return cert_ ? seconds(X509_get0_notAfter(cert_.get())) : -1;
}

// Whole seconds on both sides: the clock's own unit cannot express the year 9999.
bool x509Cert::checkValidNotBefore() const {
    using namespace std::chrono;
    // Rounded up, so that a certificate counts as soon as its first second has begun: with a start
    // at 100, a clock at 100.2 gives 101, which is greater.
    return ceil<std::chrono::seconds>(system_clock::now()).time_since_epoch().count() >
           validNotBefore();
}
bool x509Cert::checkValidNotAfter() const {
    using namespace std::chrono;
    // Rounded down: with an end at 200, a clock at 199.9 gives 199 and passes, while 200 does not.
    // Without a certificate the end is -1 and the answer is false.
    return floor<std::chrono::seconds>(system_clock::now()).time_since_epoch().count() <
           validNotAfter();
}

bool x509Cert::isSelfSigned() const {
    // Different common names settle it without any arithmetic. Equal ones prove nothing yet, so
    // the signature is then checked with the certificate's own key.
    if (cert_ && find(X509_get_subject_name(cert_.get()), NID_commonName) !=
                     find(X509_get_issuer_name(cert_.get()), NID_commonName))
        return false;
    return validateOn(*this);
}

// Checks the signature and nothing else: neither dates nor names nor whether the issuer may sign.
// An issuer without a certificate or a usable key gives false.
bool x509Cert::validateOn(const x509Cert& issuer) const {
    if (!cert_) {
        k4proto::log::error("x509Cert validateOn ! isValid");
        return false;
    }
    EVP_PKEY* const key = issuer.cert_ ? X509_get0_pubkey(issuer.cert_.get()) : nullptr;
    // Errors queued before this mark are kept; only those of the check below are dropped.
    ERR_set_mark();
    const bool verified = key && X509_verify(cert_.get(), key) == 1;
    ERR_pop_to_mark();  // an error left here would be taken for one of a connection
    return verified;
}

bool x509Cert::isCA() const {
    // OpenSSL gives several nonzero values, also for old self-signed certificates of version 1
    // that have no extension to say so. All of them count as a CA here.
    return cert_ && X509_check_ca(cert_.get()) != 0;
}

// ---- algorithms and keys

int x509Cert::getAlg() const {
    if (!cert_) {
        k4proto::log::error("x509Cert getAlg, cert not valid");
        return 2;
    }
    const int nid = X509_get_signature_nid(cert_.get());
    // These numbers are not those of getKeyAlg(): the old signature is 0 here and 1 there.
    // Anything unknown, like a missing certificate, is 2.
    if (nid == osslwrap::oldSignatureNid()) return 0;
    return nid == NID_id_tc26_signwithdigest_gost3410_2012_256 ? 1 : 2;
}

int x509Cert::getKeyAlg() const {
    if (!cert_) {
        k4proto::log::error("x509Cert getKeyAlg, cert not valid");
        return 2;
    }
    // The kind of key is concluded from the signature algorithm, not read from the key itself. The
    // result is 1 for the GOST 2012 family, 0 for 2001 and 2 for the rest.
    const int nid = X509_get_signature_nid(cert_.get());
    // These two identifiers come from function calls and so cannot be case labels.
    if (nid == osslwrap::oldSignatureNid()) return 1;
    if (nid == osslwrap::old2001SignatureNid()) return 0;
    switch (nid) {
        case NID_id_tc26_signwithdigest_gost3410_2012_256:
        case NID_id_tc26_signwithdigest_gost3410_2012_512:
        // Parameter sets stand for their algorithm, too.
        case NID_id_tc26_gost_3410_2012_256_constants:
        case NID_id_tc26_gost_3410_2012_256_paramSetA:
        case NID_id_tc26_gost_3410_2012_256_paramSetB:
        case NID_id_tc26_gost_3410_2012_256_paramSetC:
        case NID_id_tc26_gost_3410_2012_256_paramSetD:
        case NID_id_tc26_gost_3410_2012_512_constants:
        case NID_id_tc26_gost_3410_2012_512_paramSetTest:
        case NID_id_tc26_gost_3410_2012_512_paramSetA:
        case NID_id_tc26_gost_3410_2012_512_paramSetB:
        case NID_id_tc26_gost_3410_2012_512_paramSetC:
            return 1;
        case NID_id_GostR3411_94_with_GostR3410_2001:
        case NID_id_GostR3410_2001_ParamSet_cc:
            return 0;
        default:
            return 2;
    }
}

std::string x509Cert::getSignatureAlgOID() const {
    if (!cert_) return {};
    // Points into the certificate and must not be freed; the text returned is a copy.
    const X509_ALGOR* algorithm;
    X509_get0_signature(nullptr, &algorithm, cert_.get());
    return dotted(algorithm->algorithm);
}

std::string x509Cert::getPublicKeyAlgOID() const {
    if (!cert_) return {};
    ASN1_OBJECT* algorithm;
    X509_PUBKEY_get0_param(&algorithm, nullptr, nullptr, nullptr,
                           X509_get_X509_PUBKEY(cert_.get()));
    return dotted(algorithm);
}

std::vector<unsigned char> x509Cert::getPublicKeyParameters() const {
    if (!cert_) return {};
    X509_ALGOR* algorithm;
    X509_PUBKEY_get0_param(nullptr, nullptr, nullptr, &algorithm,
                           X509_get_X509_PUBKEY(cert_.get()));
    const ASN1_TYPE* const parameters = algorithm->parameter;
    // Only a sequence has parameters to return. An RSA key, whose parameter is an ASN.1 NULL,
    // gives an empty result.
    if (!parameters || parameters->type != V_ASN1_SEQUENCE) return {};
    // For a sequence OpenSSL keeps the whole encoding, so the bytes begin with its tag and length.
    return content<std::vector<unsigned char>>(parameters->value.sequence);
}

bool x509Cert::getPublicKey(K4FixedSecContainer<64>& key) const {
    if (!cert_) {
        k4proto::log::error("x509Cert getPublicKey ! isValid");
        return false;
    }
    // The key is an octet string inside the bit string.
    constexpr std::array<unsigned char, 2> header{V_ASN1_OCTET_STRING, 64};
    const auto encoded = content<std::vector<unsigned char>>(X509_get0_pubkey_bitstr(cert_.get()));
    // Exactly 2 + 64 = 66 bytes are accepted. A GOST key of 512 bits has 128 bytes and a longer
    // header, so it is refused, and the caller's key stays as it was.
    if (encoded.size() != header.size() + key.size() ||
        !std::equal(header.begin(), header.end(), encoded.begin()))
        return false;
    key.assign(encoded.data() + header.size(), key.size());
    return true;
}

// ---- extensions

std::uint32_t x509Cert::getKeyUsage() const {
    // A certificate without this extension gives all bits set, as OpenSSL does for an unrestricted
    // key. Zero here means that there is no certificate. The extended usage below works alike.
    return cert_ ? X509_get_key_usage(cert_.get()) : 0;
}
std::uint32_t x509Cert::getExtendedKeyUsage() const {
    return cert_ ? X509_get_extended_key_usage(cert_.get()) : 0;
}

std::vector<std::string> x509Cert::getExtendedUsageOID() const {
    if (!cert_) return {};
    const auto usages =
        extension<EXTENDED_KEY_USAGE, EXTENDED_KEY_USAGE_free>(cert_.get(), NID_ext_key_usage);
    std::vector<std::string> purposes;
    // If the extension is missing, the count of the null stack is -1 and the loop does not run.
    for (int i = 0; i < sk_ASN1_OBJECT_num(usages.get()); ++i)
        if (auto purpose = dotted(sk_ASN1_OBJECT_value(usages.get(), i)); !purpose.empty())
            purposes.push_back(std::move(purpose));
    return purposes;
}

std::vector<unsigned char> x509Cert::getAuthorityKeyId() const {
    if (!cert_) return {};
    return content<std::vector<unsigned char>>(X509_get0_authority_key_id(cert_.get()));
}
std::vector<unsigned char> x509Cert::getSubjectKeyId() const {
    if (!cert_) return {};
    return content<std::vector<unsigned char>>(X509_get0_subject_key_id(cert_.get()));
}

std::list<std::string> x509Cert::getCRLDistributionPoints() const {
    if (!cert_) {
        k4proto::log::error("x509Cert getCRLDistributionPoints, cert not valid");
        return {};
    }
    std::list<std::string> names;
    const auto points =
        extension<CRL_DIST_POINTS, CRL_DIST_POINTS_free>(cert_.get(), NID_crl_distribution_points);
    for (int i = 0; i < sk_DIST_POINT_num(points.get()); ++i) {
        const DIST_POINT_NAME* const point = sk_DIST_POINT_value(points.get(), i)->distpoint;
        // The name is optional in a distribution point, which may give only reasons or an issuer.
        if (!point) continue;
        // The union holds either a relative name or a list of full names, and the type tells which
        // one may be read. Each attribute of a relative name becomes a text of its own.
        if (point->type == 1) {  // relative to the issuer's name
            const auto* const attributes = point->name.relativename;
            for (int j = 0; j < sk_X509_NAME_ENTRY_num(attributes); ++j)
                names.push_back(content<std::string>(
                    X509_NAME_ENTRY_get_data(sk_X509_NAME_ENTRY_value(attributes, j))));
            continue;
        }
        for (int j = 0; j < sk_GENERAL_NAME_num(point->name.fullname); ++j) {
            // Filled in by the next call, and needed before the cast: only for these three kinds
            // is the value known to be a string. A point with a URI and a directory name adds just
            // the URI.
            int type;
            const void* const name =
                GENERAL_NAME_get0_value(sk_GENERAL_NAME_value(point->name.fullname, j), &type);
            // The other kinds are no texts.
            if (type == GEN_URI || type == GEN_DNS || type == GEN_EMAIL)
                names.push_back(content<std::string>(static_cast<const ASN1_STRING*>(name)));
        }
    }
    return names;
}

// ---- making certificates

bool x509Cert::generateCaCert(X509** certificate, EVP_PKEY** key, const std::string& commonName,
                              int bits, int serial, int days) {
    // The null issuer makes the new subject its own issuer. "critical" obliges a verifier to
    // reject the certificate if it does not understand that extension.
    return generate(
        certificate, key, commonName, nullptr, bits, serial, days,
        {{NID_basic_constraints, "critical,CA:TRUE"},
         {NID_key_usage, "critical,nonRepudiation,digitalSignature,keyCertSign,cRLSign"},
         {NID_netscape_cert_type, "sslCA"},
         {NID_subject_key_identifier, "hash"},
         {NID_netscape_comment, "Automatic generated certificate to interact with web-browser"}});
}

bool x509Cert::generateCert(X509** certificate, EVP_PKEY** key, const std::string& commonName,
                            X509_NAME* issuer, int bits, int serial, int days) {
    // A missing issuer is refused here, because generate() would take null for a self-issued
    // certificate. The common name is also the DNS name: "localhost" becomes "DNS:localhost".
    return issuer && generate(certificate, key, commonName, issuer, bits, serial, days,
                              {{NID_subject_alt_name, "DNS:" + commonName}});
}

bool x509Cert::add_ext(X509* certificate, int nid, const char* value) {
    X509V3_CTX context;
    // No configuration database is there, so the value must be complete in itself and cannot refer
    // to a section of a file.
    X509V3_set_ctx_nodb(&context);
    // The certificate stands for both issuer and subject, which lets "hash" find the public key of
    // the certificate itself.
    X509V3_set_ctx(&context, certificate, certificate, nullptr, nullptr, 0);
    const osslwrap::Owned<X509_EXTENSION, X509_EXTENSION_free> extension(
        X509V3_EXT_conf_nid(nullptr, &context, nid, value));
    // X509_add_ext() stores a copy, so the extension made here is still freed by its owner. The -1
    // appends it after those already there.
    return extension && X509_add_ext(certificate, extension.get(), -1) == 1;
}

}  // namespace crypto
