#include "common/installed.h"

#include <dlfcn.h>
#include <link.h>

namespace kvr {

namespace fs = std::filesystem;

std::array<fs::path, 2> installedShares() {
    static const char here = 0;
    Dl_info info;
    link_map* file = nullptr;
    dladdr1(&here, &info, reinterpret_cast<void**>(&file), RTLD_DL_LINKMAP);
    // The loader has no name for the program itself.
    const bool isLibrary = file && *file->l_name;
    std::error_code unreadable;
    const fs::path place =
        isLibrary ? fs::path(file->l_name) : fs::read_symlink("/proc/self/exe", unreadable);
    return {(place.parent_path() / (isLibrary ? KVR_SHARE_OF_LIBRARIES : KVR_SHARE_OF_PROGRAMS))
                .lexically_normal(),
            KVR_SHARE};
}

}  // namespace kvr
