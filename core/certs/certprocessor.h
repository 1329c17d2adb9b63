// What every front end does with certificates: lists them, adds and deletes them, binds them to
// their private keys and tells whether they are good.
//
// A processor serves one store of one user, on one thread. Results are 0 or more for success, and
// negative codes of the message catalogue (core/messages/result.h) for failures.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "common/api.h"
#include "core/certs/certmetadata.h"
#include "core/certs/certprops.h"
#include "core/certs/certstorage.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "core/users/context.h"
#include "k3crypto/auth/seccontainer.h"

namespace kvr {
struct Authority;
class CertChain;
}  // namespace kvr
namespace settings {
struct General;
}

namespace UserInterface {

/// Which entries a filter keeps. The first four take a regular expression that matches the whole
/// text.
enum class filtertype : int {
    SubjectName = 0,
    SubjectOrganization = 1,
    IssuerName = 2,
    IssuerOrganization = 3,
    ValidNow = 4,
    NotValidNow = 7,
    StoreIndex = 8,  // a decimal number
};

class KVR_API CertProcessor : public PContext {
public:
    using Info = std::pair<int, CertProps>;  // index in the store; a bundle gives several of one
    using InfoList = std::list<Info>;
    using Filters = std::list<std::pair<filtertype, std::string>>;

    /// The context outlives the processor. `version` makes no difference.
    CertProcessor(Context* context, CertStorage::CertType type, int version = 4);
    ~CertProcessor();

    struct Options {
        /// getCrlStatus lets revocation lists be out of date for as long as the general settings
        /// allow. Verification always does.
        bool useCrlExpirationDays = false;
    } options;

    // ---- Lists (certprocessor.cpp)

    /// Adds the store's certificates to the list. Answers how many entries the store has.
    int fillInfoList();
    /// The same, and copies the whole list.
    int fillInfoList(InfoList& out);
    /// Adds certificates or revocation lists, then applies the filters in turn. Answers how many
    /// are left; -22 for an unknown filter.
    int fillInfoList(const Filters& filters);
    int fillInfoList(const Filters& filters, InfoList& out);
    /// Adds the revocation lists whose issuer has a common name. Answers the size of the list.
    int fillInfoListForCrl();
    void clearInfoList() { infoList_.clear(); }
    /// Each index once, also that of a bundle.
    std::vector<int> getFilteredIndicies() const;

    /// With the numbers that filtertype has.
    enum PropertiesField : int { SubjectName, SubjectOrganization, IssuerName, IssuerOrganization };
    void Filter(const std::string& expression, PropertiesField field);
    /// Keeps what is valid now, or with `expired` what is not.
    void FilterExpired(bool expired);

    // ---- Adding and deleting (certprocessor.cpp)

    /// Stores one certificate, bundle or revocation list; see kvr::CertChain::Store.
    int Add(const SecContainer& data);
    /// Stores a file, or takes the certificate at `replaceIndex` (hexadecimal), and binds it to its
    /// key unless the type is -1 or the name empty. The certificate is stored only when the
    /// password opens the key and the key is the certificate's.
    int Add(const std::string& certPath, const std::string& pin, int keyStorageType, int keyIndex,
            const std::string& keyStoragePath, const std::string& keyName,
            const std::string& password, const std::string& replaceIndex);
    /// certificateInUse for a certificate in use by a profile or by the TLS client.
    int Del(int index);
    /// Deletes what the filters keep; entryNotFound when that is nothing.
    int Del(const Filters& filters);

    // ---- Private keys (certkeys.cpp)

    /// 0 when the password opens the key part of a container and the key is the certificate's. Of a
    /// stored key, which has an index, the log learns how old the password is.
    static int checkKey(const KvrSecContainer& key, const std::string& password,
                        const SecContainer& certificate, int keyIndex = -1);
    /// Finds the key's certificate in a bundle, which is about that one alone from then on. Answers
    /// like checkKey.
    static int chooseByKey(kvr::CertChain& bundle, const KvrSecContainer& key,
                           const std::string& password, int keyIndex = -1);
    /// Stores where the key of a certificate is, after that check. When it was elsewhere before,
    /// profiles forget what opened it there.
    int SaveKeyInfo(kvr::CertChain& chain, int index, bool isNew, const std::string& pin,
                    int keyStorageType, int keyIndex, const std::string& keyStoragePath,
                    const std::string& keyName, const std::string& password);
    int getMetadataForCert(int index, CertMetadata& metadata);

    /// The bytes of a key container without its name.
    int getPrivateKey(KvrSecContainer& out, const std::string& storagePath, int keyIndex,
                      int storageType, const std::string& pin);
    /// Whether the password opens the key. A key of the newer kind must also be the certificate's.
    int checkKeyPass(const std::string& storagePath, int keyIndex, int storageType,
                     const std::string& pin, const std::string& password, int certIndex);

    // ---- Verification (certverify.cpp)

    /// 0 for a good certificate, bundle of authorities or revocation list, by the processor's kind
    /// of store. Revocation lists count when the general settings say so.
    int Verify(int index);
    int Verify(int index, bool checkCrl);
    int Verify4(const SecContainer& item, bool checkCrl) { return extendedVerify(item, checkCrl); }
    int extendedVerify(const SecContainer& item, bool checkCrl);
    // These two apply the older gateways' rules, and need CryptoLoader::init.

    int Verify(const SecContainer& certificate);
    /// Whether an authority in the store trusts a gateway's chain, certificates in DER.
    int verifyBinaryChain(const std::vector<std::string>& chain);

    /// Whether the private key may be used now, and if so until when.
    int checkCertPrivateKey(const SecContainer& certificate, long& keyValidTo);
    int checkCertPrivateKey(int certIndex, long& keyValidTo);
    /// Of the certificate itself; -1 when it is over.
    int getCertRemainingSeconds(const SecContainer& certificate);

    /// Which certificates must have a revocation list.
    enum class ListNeeded {
        Always,       // the certificate; authorities above it, if they name a distribution point
        IfPointNamed  // only those that name a distribution point
    };
    /// Checks a certificate and the authorities above it, each against the lists of its own issuer.
    /// 0; certificateRevoked, or authorityRevoked for an authority, when revoked, be the list up to
    /// date or not; else what is wrong with a list: crlNotFound when it is missing, or what
    /// getCrlStatus says.
    int checkRevocation(const SecContainer& certificate, ListNeeded needed = ListNeeded::Always);
    /// Whether the lists that they name are there and up to date, as IfPointNamed says, whatever is
    /// in them.
    int checkLists(const SecContainer& certificate);

    // ---- Authorities (certissuers.cpp)

    /// The processor reads the authorities once; these make it read them anew.
    int fillRootList();
    void clearRoot() { rootList_.clear(); }
    void addRoot(const std::string& entry);

    /// The issuers of a certificate up to a self-signed root as a bundle, its own issuer first.
    /// Empty when one is missing.
    std::vector<char> getRootForCert(const std::vector<char>& certificate);
    SecContainer getRootForCert(const SecContainer& certificate);
    std::vector<char> appendRootChainToCert(const std::vector<char>& certificate,
                                            const std::vector<char>& rootChain);
    /// Completes a bundle up to its root.
    SecContainer getFullChainP7bForShortP7b(const SecContainer& bundle);
    KvrSecContainer getCaCertByCertIssuer(const KvrDn& issuer);
    KvrSecContainer getCaCertForCrl(const KvrSecContainer& crl);

    // ---- Revocation lists (certcrls.cpp)
    //
    // A list counts only when its issuer's key signed it, or when the issuer is not in the store.
    // `onlyValid` leaves out those that are out of date for longer than the settings allow.

    /// With their indexes in the store.
    static std::vector<std::pair<int, SecContainer>> CRLList(bool onlyValid);
    static std::vector<SecContainer> getCrlsWithIssuer(const KvrDn& issuer, bool onlyValid);
    /// The issuers and dates of all.
    static InfoList getCrlInfoList();
    /// The newest list of the authority that issued a certificate, or the last one of a bundle.
    SecContainer getCrlForCurrentRoot(const SecContainer& root, bool onlyValid);
    /// The newest list of the certificate's issuer.
    SecContainer getCrlForCert(const SecContainer& certificate, bool onlyValid);
    SecContainer getCrlForCert(int index, bool onlyValid);
    /// crlNotFound no list, crlNotYetValid not valid yet, crlOutdated out of date, invalidCrl no
    /// revocation list, crlIssuerNotFound of an unknown issuer.
    int getCrlStatus(const SecContainer& crl);
    int getCrlStatus(const CertProps& crl);
    int getCrlStatusForCert(int index);
    /// Positive codes: invalidCrl, invalidCertificate, or namedByRevocationList for
    /// a revoked one.
    static int checkCertAgainstCrl(const SecContainer& certificate, const SecContainer& crl);

    // ---- What objects say (certparsing.cpp)

    /// The issuer, and the last and next update.
    static CertProps parseCrl(const SecContainer& crl);
    static CertProps parseRootCert(const SecContainer& certificate);
    static CertProps parseRootCert4(const KvrSecContainer& certificate);
    static std::vector<CertProps> parseRootP7b(const KvrSecContainer& bundle);
    /// Reads "Subject: NAME/COUNTRY/ORGANIZATION, issuer:  NAME/COUNTRY/ORGANIZATION".
    static CertProps ParseCertInfoStr(const std::string& description);
    static std::vector<std::string> split(const std::string& text, char delimiter);

    /// Whether the user has the access server's certificate.
    static bool checkIfCertPresent(const SecContainer& certificate);
    static bool checkIfCertPresent(const SecContainer& certificate, const std::string& user);
    static bool checkIfUserHasCert(const SecContainer& certificate, const std::string& user) {
        return checkIfCertPresent(certificate, user);
    }

    // ---- For terminals (certprinting.cpp)

    /// A few lines about a certificate of the older or any gateways; empty when it is none.
    static std::string printCert(const std::string& title, const SecContainer& certificate);
    static std::string printCert4(const std::string& title, const SecContainer& certificate);
    /// The sequence that colours the status of a certificate.
    static std::string termColorByStatus(int status);

private:
    const settings::General& generalSettings();
    int readEntry(SecContainer& out, int index);  // 0 or certificateStoreError
    struct Revocation {
        int revoked = 0, lists = 0;  // codes
    };
    Revocation findRevocation(const SecContainer& certificate, ListNeeded needed);
    std::uint32_t graceDays();
    int getCrlStatus(const SecContainer& crl, std::uint32_t allowedDays);
    int getCrlStatus(const CertProps& crl, std::uint32_t allowedDays);

    CertStorage::CertType storeType_;
    InfoList infoList_;
    std::vector<std::shared_ptr<const kvr::Authority>> rootList_;
    std::shared_ptr<settings::General> generalSettings_;  // read when first needed
};

}  // namespace UserInterface
