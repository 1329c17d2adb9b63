/*
 * Builds a certificate request with OpenSSL and signs it with the given private key. The key
 * becomes an OpenSSL key, its public half, the extensions and the subject go into the request, and
 * the signed result is encoded as DER. OpenSSL has no keys for the older gateways, so their
 * requests are made with a GOST R 34.10-2012 key and the identifiers are exchanged: that of the
 * key before signing, as the signature covers it, and that of the signature afterwards. An
 * extension that fails is left out, while a failure in any other checked step gives an empty
 * result.
 */
#include <openssl/conf.h>
#include <openssl/err.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <ctime>

#include "common/text.h"
#include "k4proto/certificates/request.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/keys/rand_adapter.h"
#include "k4proto/log.h"

using crypto::pcks10Info;
using k4proto::log::error;
using osslwrap::lastError;

namespace {

// The order of the table is the order in the name. The string type follows the attribute: digits
// alone for the registration numbers, PrintableString for the country, IA5String for the mail
// address and UTF-8 for the rest. The entries refer to the record's strings without copying them.
void addSubject(X509_NAME* name, const pcks10Info& info) {
    const struct {
        int attribute, type;
        const std::string& value;
    } entries[] = {
        {NID_commonName, V_ASN1_UTF8STRING, info.commonName},
        {NID_surname, V_ASN1_UTF8STRING, info.surname},
        {NID_givenName, V_ASN1_UTF8STRING, info.givenName},
        {NID_title, V_ASN1_UTF8STRING, info.title},
        {NID_pkcs9_emailAddress, V_ASN1_IA5STRING, info.emailUser},
        {NID_streetAddress, V_ASN1_UTF8STRING, info.streetAddress},
        {NID_localityName, V_ASN1_UTF8STRING, info.localityName},
        {NID_stateOrProvinceName, V_ASN1_UTF8STRING, info.stateOrProvinceName},
        {NID_countryName, V_ASN1_PRINTABLESTRING, info.countryName},
        {NID_organizationName, V_ASN1_UTF8STRING, info.organizationName},
        {NID_organizationalUnitName, V_ASN1_UTF8STRING, info.organizationUnitName},
        {NID_INN, V_ASN1_NUMERICSTRING, info.INN},
        {NID_SNILS, V_ASN1_NUMERICSTRING, info.SNILS},
        {NID_OGRN, V_ASN1_NUMERICSTRING, info.OGRN},
        {osslwrap::ogrnipNid(), V_ASN1_NUMERICSTRING, info.OGRNIP},
    };
    for (const auto& [attribute, type, value] : entries)
        osslwrap::x509NameAddEntryByNID(name, attribute, type, value);
}

// ---- extensions. What cannot be written is logged and left out.

void freeExtensions(STACK_OF(X509_EXTENSION) * extensions) {
    // Frees the extensions together with the stack; sk_X509_EXTENSION_free would free the stack
    // alone.
    sk_X509_EXTENSION_pop_free(extensions, X509_EXTENSION_free);
}
using Extensions = osslwrap::Owned<STACK_OF(X509_EXTENSION), freeExtensions>;

// Takes the extension over in every case: the stack owns it on success, and otherwise it is freed
// here. Null is allowed and gives false, so callers can hand in an encoder's result unchecked.
bool push(const Extensions& extensions, X509_EXTENSION* extension) {
    if (extension && sk_X509_EXTENSION_push(extensions.get(), extension)) return true;
    X509_EXTENSION_free(extension);
    return false;
}

/// Each text is one purpose. In OpenSSL's own syntax of values it could bring others with it.
void addPurposes(const Extensions& extensions, const std::vector<std::string>& texts) {
    const osslwrap::Owned<EXTENDED_KEY_USAGE, EXTENDED_KEY_USAGE_free> purposes(
        EXTENDED_KEY_USAGE_new());
    for (const auto& text : texts) {
        // With 0 as the last argument names are accepted as well as numbers: "clientAuth" and
        // "1.3.6.1.5.5.7.3.2" give the same purpose. The stack owns the object once it is pushed.
        ASN1_OBJECT* purpose = OBJ_txt2obj(std::string(kvr::trim(text)).c_str(), 0);
        if (!purpose || !sk_ASN1_OBJECT_push(purposes.get(), purpose)) {
            error("incorrect OID {}", text);
            // What failed here has been dealt with, and its entry in OpenSSL's error queue must
            // not pass for the cause of a later failure.
            ERR_clear_error();
        }
    }
    // The extension must name at least one purpose, so it is left out when no text could be read.
    if (sk_ASN1_OBJECT_num(purposes.get()))
        push(extensions, X509V3_EXT_i2d(NID_ext_key_usage, 0, purposes.get()));
}

void addUsagePeriod(const Extensions& extensions, const pcks10Info& info) {
    const std::time_t now = std::time(nullptr);
    std::tm end;
    localtime_r(&now, &end);
    // The fields may leave their ranges, as mktime brings them back: 31 January plus one month is
    // 31 February, which becomes 3 March, or 2 March in a leap year.
    end.tm_year += info.usagePeriodYears;
    end.tm_mon += info.usagePeriodMonths;
    end.tm_mday += info.usagePeriodDays;
    end.tm_isdst = -1;  // the same time of day, be it summer or winter
    const osslwrap::Owned<PKEY_USAGE_PERIOD, PKEY_USAGE_PERIOD_free> period(
        PKEY_USAGE_PERIOD_new());
    // Both fields are optional and start as null, so nothing is lost by assigning them; `period`
    // frees the new times.
    period->notBefore = ASN1_GENERALIZEDTIME_set(nullptr, now);
    period->notAfter = ASN1_GENERALIZEDTIME_set(nullptr, std::mktime(&end));
    if (!push(extensions, X509V3_EXT_i2d(NID_private_key_usage_period, 0, period.get())))
        error("makeCertRequestOssl, failed to encode the pkey usage period extension");
}

int infosecDsiNid() {
    // Runs once per process, so the object and its alias are registered a single time. The name is
    // looked up first because OBJ_create refuses one that already exists.
    static const int nid = [] {
        const int known = OBJ_sn2nid("infosecDsi");
        const int result = known != NID_undef
                               ? known
                               : OBJ_create("1.2.643.2.1.6.5.2", "infosecDsi", "Infosec DSI");
        X509V3_EXT_add_alias(result, NID_subject_alt_name);  // OpenSSL prints it so
        return result;
    }();
    return nid;
}

/// For the older gateways. The installation's OpenSSL configuration says what it holds.
void addInfosecDsi(const Extensions& extensions) {
    const osslwrap::Owned<CONF, NCONF_free> configuration(NCONF_new(nullptr));
    char* const file = CONF_get1_default_config_file();
    long line = 0;
    const bool loaded = NCONF_load(configuration.get(), file, &line) > 0;
    // The path is the caller's to free, and doing it before the test covers both outcomes.
    OPENSSL_free(file);
    if (!loaded) {
        error("Error on line {} of configuration file: {}", line, lastError());
        return;
    }
    // The section seq_section of the configuration lists the fields. The result holds the whole
    // encoded sequence, which is copied into the extension below, so `value` can be freed here.
    const osslwrap::Owned<ASN1_TYPE, ASN1_TYPE_free> value(
        ASN1_generate_nconf("SEQUENCE:seq_section", configuration.get()));
    if (!value)
        error("ASN1_generate_nconf {}", lastError());
    else if (!push(extensions, X509_EXTENSION_create_by_NID(nullptr, infosecDsiNid(), 0,
                                                            value->value.sequence)))
        error("Failed to create extension: {}", lastError());
}

// The order of the calls is the order in the request. `add` takes values in OpenSSL's
// configuration syntax, whereas purposes, usage period and the K3 extension are encoded from
// structures of their own.
Extensions makeExtensions(const pcks10Info& info) {
    Extensions extensions(sk_X509_EXTENSION_new_null());
    const auto add = [&](int nid, const std::string& value) {
        osslwrap::add_ext(extensions.get(), nid, value.c_str());
    };
    add(NID_subject_alt_name, "URI:keycont://none");
    add(NID_basic_constraints, "CA:false");
    add(NID_key_usage, info.getKeyUsageStr());
    addPurposes(extensions, info.extendedKeyUsage);
    add(NID_certificate_policies, info.getCertificatePoliciesStr());
    addUsagePeriod(extensions, info);
    add(NID_subjectSignTool, "Трелвик CSP");
    if (info.version == 0) addInfosecDsi(extensions);
    return extensions;
}

// ---- the identifiers of the older gateways, for which OpenSSL has no keys

void nameOldKey(X509_REQ* request) {
    // Points into the request, so the change takes effect there. Only the identifier is exchanged;
    // the parameters and the key's bits stay. Freeing the old object does nothing if it is one of
    // OpenSSL's built-in ones.
    X509_ALGOR* algorithm;
    X509_PUBKEY_get0_param(nullptr, nullptr, nullptr, &algorithm,
                           X509_REQ_get_X509_PUBKEY(request));
    ASN1_OBJECT_free(algorithm->algorithm);
    algorithm->algorithm = OBJ_nid2obj(osslwrap::oldKeyNid());
}

void nameOldSignature(X509_REQ* request) {
    const osslwrap::Owned<X509_ALGOR, X509_ALGOR_free> algorithm(X509_ALGOR_new());
    // V_ASN1_UNDEF leaves the parameters out altogether, where V_ASN1_NULL would write an explicit
    // NULL.
    X509_ALGOR_set0(algorithm.get(), OBJ_nid2obj(osslwrap::oldSignatureNid()), V_ASN1_UNDEF,
                    nullptr);
    // Signing writes its own identifier, so this would be overwritten if done earlier. The field
    // lies outside the signed bytes, and the signature stays as computed. The request takes a
    // copy.
    X509_REQ_set1_signature_algo(request, algorithm.get());
}

osslwrap::Key toOpenssl(const K4MaskedSecContainer<32>& privateKey, int parameters) {
    // A copy, since the bytes are reversed in place: 01 02 ... 1F 20 becomes 20 1F ... 02 01. The
    // key is of the 2012 kind for both gateways, and only the parameter set differs.
    K4SecContainer number = privateKey.body();
    std::reverse(number.data(), number.data() + number.size());
    return osslwrap::Key(osslwrap::convertToEVP_PKEY(number.data(), static_cast<int>(number.size()),
                                                     NID_id_GostR3410_2012_256, parameters));
}

}  // namespace

std::vector<unsigned char> crypto::makeCertRequestOssl(const pcks10Info& info,
                                                       const K4MaskedSecContainer<32>& privateKey) {
    osslwrap::initOpenssl();
    // Signatures need random numbers, and the generator of connections may have no seed.
    RANDAdapter::setRandomTarget(RANDAdapter::gost);
    const bool old = info.version == 0;
    const osslwrap::Key key =
        toOpenssl(privateKey, old ? NID_id_GostR3410_2001_CryptoPro_A_ParamSet
                                  : NID_id_GostR3410_2001_CryptoPro_XchA_ParamSet);
    if (!key) {
        error("makeCertRequestOssl, convertToEVP_PKEY Failed: {}", lastError());
        return {};
    }
    const osslwrap::Request request(X509_REQ_new());
    // The extensions are encoded into the request within this condition, so the temporary list may
    // go at its end. They are stored under the attribute NID_ms_ext_req, not under the NID_ext_req
    // of PKCS #9.
    if (!request || !X509_REQ_set_pubkey(request.get(), key.get()) ||
        !X509_REQ_add_extensions_nid(request.get(), makeExtensions(info).get(), NID_ms_ext_req)) {
        error("makeCertRequestOssl, Failed to create req context");
        return {};
    }
    // This is the request's own name, filled in place, and the signature covers it, so it must be
    // complete before signing.
    addSubject(X509_REQ_get_subject_name(request.get()), info);
    if (old) nameOldKey(request.get());
    // The engine knows the digest by its number only.
    if (!X509_REQ_sign(request.get(), key.get(), EVP_get_digestbynid(NID_id_GostR3411_2012_256))) {
        error("makeCertRequestOssl, Failed to sign request, {}", lastError());
        return {};
    }
    if (old) nameOldSignature(request.get());
    return osslwrap::encode(i2d_X509_REQ, request.get());
}
