#include "core/keys/p11module.h"

#include <map>
#include <memory>

#include "common/secret.h"
#include "core/keys/p11utils.h"

struct P11Module::Shared {
    struct Login {
        int users = 0;
        kvr::Secret pin;
    };

    static Shared& of(int tokenType) {
        static std::mutex lock;
        static std::map<int, Shared> families;
        const std::scoped_lock guard(lock);
        return families[tokenType];
    }

    std::mutex mutex;
    int users = 0;
    std::unique_ptr<P11Loader> loader;
    bool started = false;
    std::map<CK_SLOT_ID, Login> logins;
};

P11Module::P11Module(int tokenType) : shared_(Shared::of(tokenType)) {
    const Turn turn(*this);
    if (shared_.users++) return;
    shared_.loader = std::make_unique<P11Loader>(tokenType, "");
    const CK_FUNCTION_LIST* functions = shared_.loader->functions();
    shared_.started =
        functions && P11Utils::succeeded("C_Initialize", functions->C_Initialize(nullptr));
}

P11Module::~P11Module() {
    const Turn turn(*this);
    if (--shared_.users) return;
    if (shared_.started) shared_.loader->functions()->C_Finalize(nullptr);
    shared_.started = false;
    shared_.logins.clear();
    shared_.loader.reset();
}

P11Module::Turn::Turn(const P11Module& module) : guard_(module.shared_.mutex) {}

bool P11Module::started() const {
    return shared_.started;
}

CK_FUNCTION_LIST* P11Module::operator->() const {
    return shared_.loader->functions();
}

void* P11Module::vendorFunction(const char* name) const {
    return shared_.loader->vendorFunction(name);
}

CK_RV P11Module::login(CK_SLOT_ID slot, CK_SESSION_HANDLE session, std::string_view pin) {
    kvr::Secret given(pin);
    Shared::Login& login = shared_.logins[slot];
    CK_RV result = (*this)->C_Login(session, CKU_USER, given.data(), given.size());
    // The module says so whatever the PIN.
    if (result == CKR_USER_ALREADY_LOGGED_IN && login.users > 0)
        result = given == login.pin ? CKR_OK : CKR_PIN_INCORRECT;
    if (result != CKR_OK) return result;
    login.pin = std::move(given);
    ++login.users;
    return CKR_OK;
}

void P11Module::logout(CK_SLOT_ID slot, CK_SESSION_HANDLE session) {
    if (--shared_.logins[slot].users > 0) return;
    shared_.logins.erase(slot);
    (*this)->C_Logout(session);
}
