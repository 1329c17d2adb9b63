// Files that survive: replaced whole or not at all, and never through somebody else's links.
//
// A privileged process often writes into a tree that belongs to a user. When it names that user as
// the owner of the result, the path is walked directory by directory: links that the user could
// have made are refused, and so is a file with a second name. Only work with the user's own rights
// (core/users/rights.h) follows his links, and opens such files.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <string_view>
#include <system_error>

#include "common/api.h"

namespace safefile {

struct Owner {
    uid_t uid;
    gid_t gid = static_cast<gid_t>(-1);  // as it is
};

/// The file cannot be opened; nothing has changed.
class KVR_API OpenError : public std::system_error {
    using std::system_error::system_error;
};
/// Reading or writing failed; the old content is intact.
class KVR_API DataError : public std::system_error {
    using std::system_error::system_error;
};

/// Who may have put links on the way to a file: the owner of the last directory that is not root's.
KVR_API std::optional<Owner> treeOwner(const std::string& path);

/// A user could make a file that no memory holds.
inline constexpr std::size_t longestFile = 64 << 20;
/// Files beyond longestFile are a DataError.
KVR_API std::string readFile(const std::string& path, std::optional<Owner> owner = {});
/// The same, but what is no regular file is not even opened, as that could block, or act on a
/// device.
KVR_API std::string readRegularFile(const std::string& path, std::optional<Owner> owner = {});

/// Replaces the content in one step. Mode and owner stay as they are unless given; a new file is
/// 0644.
KVR_API void replaceFile(const std::string& path, std::string_view text,
                         std::optional<mode_t> mode = {}, std::optional<Owner> owner = {});
/// Fails as that would now, and leaves the file as it is.
KVR_API void tryReplacingFile(const std::string& path, std::string_view text,
                              std::optional<mode_t> mode = {}, std::optional<Owner> owner = {});

/// Writes a new file, which appears whole. False: there is one already, and it stays.
KVR_API bool createFile(const std::string& path, std::string_view text, mode_t mode,
                        std::optional<Owner> owner = {});

/// Makes one directory when it is missing, for its owner if this process can. One that is there
/// stays whose it is, unless it is root's inside one of the owner's. False: it is not there.
KVR_API bool ensureDir(const std::string& path, mode_t mode, std::optional<Owner> owner = {});

/// Makes one new directory. False, and errno: there is one already (EEXIST), or it cannot be made.
KVR_API bool createDir(const std::string& path, mode_t mode, std::optional<Owner> owner = {});

/// Moves a file or a directory within one tree. False, and errno, when that fails.
KVR_API bool renameEntry(const std::string& from, const std::string& to,
                         std::optional<Owner> owner = {});

/// Removes a file, a link or an empty directory. False, and errno, when that fails.
KVR_API bool removeEntry(const std::string& path, std::optional<Owner> owner = {});

/// Gives an existing regular file to its owner, and takes away the rights that `allowed` does not
/// have.
KVR_API bool giveFile(const std::string& path, Owner owner, mode_t allowed = 07777);

/// A new name for something that this process has not finished, which begins with the prefix.
KVR_API std::string unfinishedName(const std::string& prefix);
/// Whether it is such a name, and its process has ended: nobody will finish that.
KVR_API bool isAbandoned(const std::string& name, const std::string& prefix);

/// Opens a file in a tree that may belong to `owner`; as open(2), -1 and errno on failure.
KVR_API int openFile(const std::string& path, int flags, mode_t mode,
                     std::optional<Owner> owner = {});

}  // namespace safefile
