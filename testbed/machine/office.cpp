/*
 * Runs both gateways and the service, stores the issuers and revocation lists of both certificate
 * sets, and fills a user's home with three profiles. The constructor brings up the servers, and
 * storeProfiles() then writes their actual ports into the profiles. For a profile with a
 * certificate, storeIdentity() puts the private key into a container, stores it and the
 * certificate for the user, and answers the name that the profile refers to. A step that fails
 * throws, so no later step builds on it.
 */
#include "testbed/machine/office.h"

#include <cstdlib>
#include <ctime>
#include <memory>

#include "core/certs/certchain.h"
#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/keys/keystorage.h"
#include "core/request/entropyseed.h"
#include "core/settings/guisettings.h"
#include "core/users/personals.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/keys/profiles.h"

namespace testbed {
namespace {

using KeyKind = std::shared_ptr<crypto::pkeyContainer>;

// The containers are locked with it and the certificate profiles store it, so both uses have to
// agree.
constexpr const char* keyPassword = "key";

// Lets a result of 0 or more through, so that it can wrap a call whose index is needed. A result
// of -5 from "storing a key" throws "storing a key failed: -5".
int must(int result, const char* what) {
    if (result < 0) throw std::runtime_error(what + (" failed: " + std::to_string(result)));
    return result;
}

SecContainer secret(const Bytes& bytes) {
    return SecContainer(bytes.data(), bytes.size());
}

/// The authorities behind a set of certificates, and whom they have revoked.
void trust(const std::filesystem::path& files) {
    Context context;
    // The file name doubles as the description in the error, so a failure tells which file it was.
    const auto store = [&](const char* file, CertStorage::CertType kind) {
        must(kvr::CertChain(&context, secret(read(files / file)), kind).Store(), file);
    };
    store("intermediate.p7b", CertStorage::CaCerts);
    for (const char* list : {"root.crl", "intermediate.crl"}) store(list, CertStorage::Crls);
}

/// Stores a certificate with its key, and answers what profiles call it.
std::string storeIdentity(const std::string& user, const std::filesystem::path& files,
                          const KeyKind& container, std::size_t saltSize, const std::string& name) {
    const User identity = userOf(files);
    // The container takes exactly 32 bytes of the key and 40 of the seed, so neither may be
    // shorter. The caller chooses the kind of container and its salt size together: 24 bytes for
    // one, 32 for the other.
    if (!container->generate(K4MaskedSecContainer<32>(std::span(identity.key).first<32>()),
                             K4MaskedSecContainer<40>(std::span(identity.seed).first<40>()),
                             K4SecContainer(keyPassword), K4SecContainer(saltSize), 0))
        throw std::runtime_error("no key container");
    const std::string bytes(container->getBinary().begin(), container->getBinary().end());

    Context context;
    // The key store and the certificate processor share this context, so the user has to be set
    // before they are made.
    context.username = user;
    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(&context, "", "", KeyStorage::FS));
    // The entry is the container's bytes with the name directly behind them. The index that comes
    // back ties the certificate below to this key.
    const int key = must(storage->Add(SecContainer(bytes + name)), "storing a key");
    UserInterface::CertProcessor processor(&context, CertStorage::UserCerts);
    return KeyStorage::index2string(
        must(processor.Add(files / "user.cer", "", KeyStorage::FS, key, "", name, keyPassword, ""),
             "storing a certificate"));
}

// The password is the login's or the key's, as the element says. The mask lists which fields are
// present and is assigned here, so callers have to add their bits afterwards, with |=.
_Account profileOf(const char* name, const std::string& password, _Account::Field element) {
    _Account profile(name);
    profile.userConfig.password.assign(KvrSecContainer(password));
    profile.presentMask = _Account::AuthType | element;
    return profile;
}

void addAddress(_Account& profile, std::uint16_t port) {
    ConnectionConfigStruct& address = profile.connections.emplace_back();
    address.name = address.address = "127.0.0.1";
    address.tcpPort = port;
}

}  // namespace

// The header declares the folders before the programs, so they are ready when the arguments are
// built. Each Program waits for its port to be printed, so port() is valid from here on.
// Destruction runs backwards: the service stops before the gateways.
Office::Office(const std::vector<std::string>& service)
    : k4_("k4gateway", {"--certificate", files_ / "server.pem", "--key", files_ / "server.key",
                        "--clients", files_ / "root.pem", "--user", "ivan:secret"}),
      k3_("k3gateway", {"--certificates", older_ / "server.p7b", "--key", older_ / "server.key"}),
      service_("kvrd", service) {
    trust(files_);
    trust(older_);
    // Throws when the word has not come after 1000 looks, 10 ms apart.
    service_.waitFor("ready");
}

void Office::storeProfiles(const std::string& user) const {
    _Account password = profileOf(withPassword, "secret", _Account::UserPassword);
    password.userConfig.authType = 1;
    // This is the login that the constructor gives to the newer gateway, not the name of the local
    // user: with another user it stays "ivan".
    password.userConfig.login = "ivan";
    password.presentMask |= _Account::UserLogin;
    addAddress(password, k4_.port());

    _Account certificate = profileOf(withCertificate, keyPassword, _Account::KeyPassword);
    certificate.userConfig.cert =
        storeIdentity(user, files_, crypto::createPcks15Container(), 24, "Office");
    certificate.presentMask |= _Account::Cert;
    addAddress(certificate, k4_.port());

    _Account older = profileOf(Office::older, keyPassword, _Account::KeyPassword);
    older.userConfig.cert =
        storeIdentity(user, older_, crypto::createPBKDF2Container(), 32, "Old office");
    // This profile has its address, port and version in the single connection, not in the list
    // that addAddress() fills. Each of these fields needs its bit in the mask below.
    older.connection.address = "127.0.0.1";
    older.connection.params.serverPort = k3_.port();
    older.connection.params.rasVersion = 3;
    older.presentMask |=
        _Account::Cert | _Account::RasVersion | _Account::ServerAddress | _Account::ServerPort;

    Config store(Personals(user, "").CfgPath());
    for (const _Account& profile : {password, certificate, older})
        must(store.AddAccount(profile), "storing a profile");
    // Reads the parameters first and writes them all back, so that only the default account
    // changes.
    KvrParamsStruct params;
    store.GetParams(params);
    params.defAccount = password.name;
    store.SetParams(params);

    GuiSettings preferences(user);
    preferences.setData({.minimize_on_start = false});  // whoever starts the client wants to see it
    if (!preferences.saveConfig()) throw std::runtime_error("storing preferences fails");

    // What the user would otherwise be asked to click for at the first start.
    EntropySeedSettings randomness(user);
    // The size has to be set first, because arc4random_buf fills just the bytes that are there.
    randomness.seed.resize(40);
    arc4random_buf(randomness.seed.data(), randomness.seed.size());
    randomness.timestamp = std::time(nullptr);
    if (!randomness.save()) throw std::runtime_error("storing a seed fails");
}

}  // namespace testbed
