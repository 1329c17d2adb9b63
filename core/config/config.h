// The configuration kept in files: each user's profile store, and the system-wide file that it
// derives from.
//
// Nothing is cached. Every operation loads the file, and writes it back whole when it changed
// something; a failure leaves the file as it was. Processes that change one store wait for each
// other.
#pragma once

#include <list>
#include <string>
#include <vector>

#include "common/api.h"
#include "common/distinguishedname.h"
#include "core/config/records.h"
#include "core/secrets/kvr_mask_scontainer.h"

class XML;

class KVR_API SystemConfig {
public:
    /// Makes the system configuration file from its template when it is missing and this process
    /// may.
    explicit SystemConfig(const std::string& folder = "/etc/kvr");

    /// The random generator to use. There is one, "BIO", and its type is 0.
    int GetRngType() const;

private:
    std::string sysPath_;
};

/// One user's profile store.
///
/// A missing file, or one that cannot be written, is a std::runtime_error of XML. Results are 0 or
/// error codes of the message catalogue: a text that the format cannot hold is refused with
/// forbiddenInProfileName to forbiddenInProxyAddress or invalidParameters, and a secret that does
/// not encrypt with cryptoNotReady or notEncrypted.
class KVR_API Config : public SystemConfig {
public:
    explicit Config(std::string path) : cfgPath_(std::move(path)) {}
    void cfgInit(std::string path) { cfgPath_ = std::move(path); }

    const std::string& Path() const { return cfgPath_; }
    /// Whether the file holds more than can be read of it. Nothing is stored then: it would replace
    /// what somebody may still mend.
    bool IsDamaged() const;

    // Profiles
    int AddAccount(const _Account& account);  // -17: the name is taken
    /// The certificate of the deleted profile goes into the record.
    int DelAccount(_Account& account);  // noSuchProfile: there is none of that name
    /// Stores the record under its name or `newName`. What it leaves undefined is taken over from
    /// the stored profile, so the record is whole afterwards. Unless `keepConnections`, the
    /// profile's own connection joins its list of connections, and those that have its proxy follow
    /// a change.
    int ModifyAccount(_Account& account, const std::string& newName, bool keepConnections);
    /// What these two would answer, for whoever has to store a profile's key first: a refusal comes
    /// too late then.
    int CheckAdd(const _Account& account) const;
    int CheckModify(_Account account, const std::string& newName) const;
    /// Reads the profile of the record's name; an empty name means the only profile there is.
    /// Fields that the profile does not define hold the global parameters. -1: no profiles at all,
    /// noSuchProfile: none of that name.
    int GetAccount(_Account& account) const;
    void ListAccounts(std::list<_Account>& accounts) const;
    /// Removes the password and the PIN that a stored profile keeps, also when they cannot be
    /// decrypted now.
    int ForgetSecrets(_Account& account);
    /// Removes these of _Account::secrets from all profiles with a certificate. Its key has moved,
    /// or its token refuses the PIN: each try with a wrong one brings a token closer to being
    /// locked.
    void ForgetSecrets(int certificate, std::uint32_t which);

    // Global parameters
    int GetParams(KvrParamsStruct& params) const;   // 0; fields without a stored value stay
    void SetParams(const KvrParamsStruct& params);  // throws where the others answer a code

    // Passwords of key containers
    bool SaveKeyContainerPassword(const std::string& key, const KvrSecContainer& password);
    KvrSecContainer GetKeyContainerPassword(const std::string& key) const;  // empty: none is saved
    void DeleteKeyContainerPassword(const std::string& key);
    void DeleteKeyContainerPasswords();

    // Trusted servers, by DistinguishedName::name
    int AddServer(const DistinguishedName& server);  // -17: the name is taken, -14: it is empty
    int DelServer(const DistinguishedName& server);  // entryNotFound: there is none of that name
    void ListServers(std::vector<DistinguishedName>& servers) const;  // appends

private:
    XML load() const;
    XML change() const;  // for a store() afterwards
    static void store(XML& xml);

    std::string cfgPath_;
};
