// What was installed with this code is found wherever its folder is now.
#pragma once

#include <array>
#include <filesystem>

namespace kvr {

/// Where it may lie, in the order to look: share/ beside the library or program that this code is
/// in, then share/ of the folder it was configured for, which is all that a build tree has.
std::array<std::filesystem::path, 2> installedShares();

}  // namespace kvr
