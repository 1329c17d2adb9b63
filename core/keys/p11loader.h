// The modules through which the vendors of tokens let programs use them: PKCS#11 libraries that the
// user installs, loaded by name.
#pragma once

#include <string>

#include "common/api.h"

struct _CK_FUNCTION_LIST;

/// One module. A family of tokens has the number of its StorageType, less JACARTA.
class KVR_API P11Loader {
public:
    /// An empty path is that of the family's module.
    P11Loader(int tokenType, const std::string& path);
    P11Loader(const P11Loader&) = delete;
    P11Loader& operator=(const P11Loader&) = delete;
    ~P11Loader();

    /// Where the family's module is installed; empty when it is not.
    std::string DetectPreferredLibPath(int tokenType) const;
    void* GetModuleHandle() const { return module_; }
    /// Null when the module is missing or unusable.
    _CK_FUNCTION_LIST* functions() const { return functions_; }
    /// A function that only this vendor has; null when the module does not show it.
    void* vendorFunction(const char* name) const;

    /// One for the life of the process. The first call decides which.
    static P11Loader& GetLoader(int tokenType, const std::string& path);

private:
    void* module_ = nullptr;
    _CK_FUNCTION_LIST* functions_ = nullptr;
};
