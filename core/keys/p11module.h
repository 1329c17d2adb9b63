// A vendor's module at work.
//
// It starts once for a process, and a login to a token counts for everybody in that process. So all
// users of a family's tokens share one: it starts for the first and stops after the last, and so
// does each login.
#pragma once

#include <p11-kit/pkcs11.h>

#include <mutex>
#include <string>
#include <string_view>

#include "core/keys/p11loader.h"

/// One user of the module.
class P11Module {
public:
    explicit P11Module(int tokenType);
    P11Module(const P11Module&) = delete;
    P11Module& operator=(const P11Module&) = delete;
    ~P11Module();

    /// Whoever uses what follows holds it: a module serves one thread at a time.
    std::mutex& mutex() const;
    /// Without this there are no functions.
    bool started() const;
    CK_FUNCTION_LIST* operator->() const;
    void* vendorFunction(const char* name) const;

    /// Joins whoever is logged in, provided that the PIN is the same.
    CK_RV login(const std::string& serial, CK_SESSION_HANDLE session, std::string_view pin);
    /// After a successful login.
    void logout(const std::string& serial, CK_SESSION_HANDLE session);

private:
    struct Shared;
    Shared& shared_;
};
