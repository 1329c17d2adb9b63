/*
 * Shares one loaded module among all P11Module objects of a token family and counts them. The
 * first constructor loads and initializes it, the last destructor finalizes it, and one mutex for
 * each family guards the count, the logins and the module's functions. The constructor and
 * destructor lock that mutex themselves; the other methods leave it to the caller.
 */
#include "core/keys/p11module.h"

#include <map>
#include <memory>

#include "core/keys/logins.h"
#include "core/keys/p11utils.h"

struct P11Module::Shared {
    static Shared& of(int tokenType) {
        static std::mutex lock;
        // Once loaded, modules stay: some leave threads or memory behind, whatever they promise.
        static auto& families = *new std::map<int, Shared>;
        const std::scoped_lock guard(lock);
        // The map makes the entry on first use and does not move it later, so the reference that
        // each user keeps stays valid.
        return families[tokenType];
    }

    std::mutex mutex;
    int users = 0;
    std::unique_ptr<P11Loader> loader;
    bool started = false;
    Logins logins;
};

P11Module::P11Module(int tokenType) : shared_(Shared::of(tokenType)) {
    const std::scoped_lock guard(shared_.mutex);
    // Later users take the module as they find it, started or not. Starting is tried again only
    // after the count has been back at zero.
    if (shared_.users++) return;
    if (!shared_.loader || !shared_.loader->functions())
        shared_.loader = std::make_unique<P11Loader>(tokenType, "");
    const CK_FUNCTION_LIST* functions = shared_.loader->functions();
    shared_.started =
        functions && P11Utils::succeeded("C_Initialize", functions->C_Initialize(nullptr));
}

P11Module::~P11Module() {
    const std::scoped_lock guard(shared_.mutex);
    if (--shared_.users) return;
    if (shared_.started) shared_.loader->functions()->C_Finalize(nullptr);
    shared_.started = false;
}

std::mutex& P11Module::mutex() const {
    return shared_.mutex;
}

bool P11Module::started() const {
    return shared_.started;
}

CK_FUNCTION_LIST* P11Module::operator->() const {
    return shared_.loader->functions();
}

void* P11Module::vendorFunction(const char* name) const {
    return shared_.loader->vendorFunction(name);
}

CK_RV P11Module::login(const std::string& serial, CK_SESSION_HANDLE session, std::string_view pin) {
    kvr::Secret secret(pin);
    if (!shared_.logins.admits(serial, secret)) return CKR_PIN_INCORRECT;
    CK_RV result = (*this)->C_Login(session, CKU_USER, secret.data(), secret.size());
    // The module says so whatever the PIN.
    if (result == CKR_USER_ALREADY_LOGGED_IN && shared_.logins.contains(serial)) result = CKR_OK;
    if (result == CKR_OK) shared_.logins.add(serial, secret);
    return result;
}

void P11Module::logout(const std::string& serial, CK_SESSION_HANDLE session) {
    // C_Logout ends the login for all of the process's sessions with the token, so only the last
    // user may call it.
    if (shared_.logins.remove(serial)) (*this)->C_Logout(session);
}
