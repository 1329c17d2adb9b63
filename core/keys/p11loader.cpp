/*
 * Loads a vendor's PKCS#11 library with dlopen and asks it for its table of functions. Without an
 * explicit path it looks for the family's module in a list of library folders, and the first one
 * found wins. A failure at any step leaves functions() null and throws nothing, so callers have to
 * test it.
 */
#include "core/keys/p11loader.h"

#include <dlfcn.h>
#include <p11-kit/pkcs11.h>
#include <unistd.h>

#include "core/keys/p11utils.h"
#include "core/keys/storagekind.h"
#include "core/log/log.h"

P11Loader::P11Loader(int tokenType, const std::string& path) {
    const std::string file = path.empty() ? DetectPreferredLibPath(tokenType) : path;
    if (file.empty()) return;
    // RTLD_NOW makes a missing function fail here and not in a later call.
    module_ = dlopen(file.c_str(), RTLD_NOW);
    if (!module_) {
        kvr::log::debug("Failed to load %s") % dlerror();
        return;
    }
    const auto list = reinterpret_cast<CK_C_GetFunctionList>(dlsym(module_, "C_GetFunctionList"));
    // A module that loads but gives no table stays open until the destructor.
    if (!list || !P11Utils::succeeded("C_GetFunctionList", list(&functions_))) functions_ = nullptr;
}

P11Loader::~P11Loader() {
    if (module_) dlclose(module_);
}

std::string P11Loader::DetectPreferredLibPath(int tokenType) const {
    const char* const module = familyOf(tokenType).module;
    if (!module) return {};
    for (const std::string folder :
         {"/usr/lib/x86_64-linux-gnu", "/usr/lib64", "/usr/lib/i386-linux-gnu", "/usr/lib"}) {
        const std::string path = folder + "/" + module;
        if (access(path.c_str(), F_OK) == 0) return path;
    }
    return {};
}

void* P11Loader::vendorFunction(const char* name) const {
    return module_ ? dlsym(module_, name) : nullptr;
}

P11Loader& P11Loader::GetLoader(int tokenType, const std::string& path) {
    static P11Loader loader(tokenType, path);
    return loader;
}
