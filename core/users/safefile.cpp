#include "core/users/safefile.h"

#include <dirent.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/fsuid.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

namespace safefile {
namespace {

class Descriptor {
public:
    explicit Descriptor(int fd = -1) : fd_(fd) {}
    Descriptor(Descriptor&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(fd_, other.fd_);
        return *this;
    }
    ~Descriptor() {
        const int error = errno;  // callers read it after this object is gone
        if (fd_ >= 0) close(fd_);
        errno = error;
    }
    explicit operator bool() const { return fd_ >= 0; }
    int get() const { return fd_; }
    int release() { return std::exchange(fd_, -1); }

private:
    int fd_;
};

constexpr auto keep = static_cast<uid_t>(-1);  // in place of an owner's or a group's number

std::error_code lastError() {
    return {errno, std::generic_category()};
}

/// Whether the owner's links have to be feared: this process may do more than the owner.
bool foreign(const std::optional<Owner>& owner) {
    return owner && owner->uid != 0 && geteuid() == 0;
}

/// Whose rights to files this thread has, which core/users/rights.h changes.
uid_t actingUser() {
    return static_cast<uid_t>(setfsuid(keep));
}

Descriptor openDirectoryGuarded(const std::string& path) {
    Descriptor directory(open(path.starts_with('/') ? "/" : ".", O_PATH | O_DIRECTORY | O_CLOEXEC));
    for (std::size_t begin = 0; directory && begin < path.size();) {
        const std::size_t end = std::min(path.find('/', begin), path.size());
        const std::string name = path.substr(begin, end - begin);
        begin = end + 1;
        if (name.empty()) continue;
        struct stat status;
        if (fstatat(directory.get(), name.c_str(), &status, AT_SYMLINK_NOFOLLOW))
            return Descriptor();
        // A link that root made is part of the system (/home may be one).
        const int follow = S_ISLNK(status.st_mode) && status.st_uid == 0 ? 0 : O_NOFOLLOW;
        directory = Descriptor(
            openat(directory.get(), name.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC | follow));
    }
    return directory;
}

/// The directory that holds a path's last component, and that component.
struct Place {
    std::string path;  // for messages
    Descriptor directory;
    std::string name;
    int nofollow = 0;
    bool asOwner = false;  // he goes there with no rights but his own
};

std::string parentOf(const std::string& path) {
    const std::size_t slash = path.rfind('/');
    return slash == path.npos ? "." : path.substr(0, slash + 1);
}

/// Whether a link is somebody else's in a folder that all share, such as /tmp. The kernel follows
/// none of those either, unless that is switched off.
bool isTrap(const std::string& path, const struct stat& link) {
    constexpr mode_t shared = S_ISVTX | S_IWOTH;
    struct stat folder;
    return stat(parentOf(path).c_str(), &folder) == 0 && (folder.st_mode & shared) == shared &&
           link.st_uid != actingUser() && link.st_uid != folder.st_uid;
}

/// The same place without links, or the path itself when there is none.
std::string resolve(const std::string& path) {
    const std::unique_ptr<char, decltype(&std::free)> target(realpath(path.c_str(), nullptr),
                                                             &std::free);
    return target ? target.get() : path;
}

enum class LastLink { Followed, Kept };

Place find(const std::string& wanted, const std::optional<Owner>& owner,
           LastLink last = LastLink::Followed) {
    std::string path = wanted;
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    const bool guarded = foreign(owner), asOwner = guarded && actingUser() == owner->uid;
    // With the owner's rights, his links lead nowhere that he couldn't go. They are resolved by
    // name, since the kernel would also follow links in /proc to whatever this process has open.
    // Those that he makes afterwards are refused.
    if (asOwner) path = resolve(parentOf(path)) + '/' + path.substr(path.rfind('/') + 1);
    struct stat status;
    const bool isLink = lstat(path.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
    const bool trap = isLink && isTrap(path, status);
    // One's own link stays, and its target is what changes.
    if (isLink && !trap && (!guarded || asOwner) && last == LastLink::Followed)
        path = resolve(path);
    const std::string parent = parentOf(path);
    return {wanted,
            guarded ? openDirectoryGuarded(parent)
                    : Descriptor(open(parent.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)),
            path.substr(path.rfind('/') + 1), guarded || trap ? O_NOFOLLOW : 0, asOwner};
}

Descriptor openAt(const Place& place, int flags, mode_t mode) {
    if (!place.directory) return Descriptor();
    Descriptor file(openat(
        place.directory.get(), place.name.c_str(),
        flags | O_CLOEXEC | O_NOCTTY | (place.nofollow ? O_NOFOLLOW | O_NONBLOCK : 0), mode));
    struct stat status;
    if (!file || !place.nofollow || fstat(file.get(), &status)) return file;
    // With a second name, the file may be anybody's. The owner's own rights open only what he may
    // open anyway, and some backups give all his files one. Without any, it has just been replaced.
    if (S_ISREG(status.st_mode) && (place.asOwner || status.st_nlink <= 1)) return file;
    errno = ELOOP;
    return Descriptor();
}

bool writeAll(int fd, std::string_view text) {
    while (!text.empty()) {
        const ssize_t written = write(fd, text.data(), text.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        text.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

std::string temporaryPrefix(const Place& place) {
    return "." + place.name + ".";
}

/// Removes the copies that killed writers left: they may hold secrets.
void removeRemains(const Place& place) {
    const int folder = openat(place.directory.get(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const auto close = [](DIR* entries) { closedir(entries); };
    const std::unique_ptr<DIR, decltype(close)> entries(folder < 0 ? nullptr : fdopendir(folder));
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr)
        if (isAbandoned(entry->d_name, temporaryPrefix(place)))
            unlinkat(place.directory.get(), entry->d_name, 0);
}

/// Without this, a power failure could bring the old file back.
void syncFolder(const Place& place) {
    const Descriptor folder(openat(place.directory.get(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (folder) fsync(folder.get());
}

/// Some file systems keep no owners or modes (FAT), or do not let root set them (NFS).
bool doneOrImpossible(int result) {
    return result == 0 || errno == EPERM;
}

std::string readAll(const Descriptor& file, const std::string& path) {
    if (!file) throw OpenError(lastError(), path);
    std::string text;
    char block[16384];
    for (;;) {
        const ssize_t count = read(file.get(), block, sizeof block);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) throw DataError(lastError(), path);
        if (count == 0) return text;
        if (text.size() + count > longestFile)
            throw DataError(std::make_error_code(std::errc::file_too_large), path);
        text.append(block, static_cast<std::size_t>(count));
    }
}

/// Writes a file beside its place and lets `put`, which is renameat or similar, move it there in
/// one step.
bool writeWhole(const Place& place, std::string_view text, mode_t mode, Owner owner,
                int (*put)(int, const char*, int, const char*)) {
    const int directory = place.directory.get();
    const std::string temporary = unfinishedName(temporaryPrefix(place));
    removeRemains(place);
    unlinkat(directory, temporary.c_str(), 0);  // left by a process of the same number
    const Descriptor file(openat(directory, temporary.c_str(),
                                 O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
    if (!file) throw OpenError(lastError(), place.path);
    // The owner first: a change of owner clears bits of the mode. Only root can give a file away.
    const bool done =
        writeAll(file.get(), text) &&
        (doneOrImpossible(fchown(file.get(), owner.uid, owner.gid)) || geteuid() != 0) &&
        doneOrImpossible(fchmod(file.get(), mode)) && fsync(file.get()) == 0 &&
        put(directory, temporary.c_str(), directory, place.name.c_str()) == 0;
    const int error = errno;
    unlinkat(directory, temporary.c_str(), 0);
    if (done) syncFolder(place);
    errno = error;
    return done;
}

Descriptor openDir(const Place& place) {
    return Descriptor(openat(place.directory.get(), place.name.c_str(),
                             O_RDONLY | O_DIRECTORY | O_CLOEXEC | place.nofollow));
}

/// Gives a folder of root's away. One of somebody else's stays his, whoever names it: it may hold
/// his keys.
bool give(const Descriptor& directory, const std::optional<Owner>& owner) {
    struct stat status;
    if (!owner || geteuid() != 0) return true;
    return fstat(directory.get(), &status) == 0 &&
           (status.st_uid != 0 ||
            doneOrImpossible(fchown(directory.get(), owner->uid, owner->gid)));
}

/// False, and errno: there is one already, or it cannot be made.
bool makeDir(const Place& place, mode_t mode, const std::optional<Owner>& owner) {
    if (!place.directory || mkdirat(place.directory.get(), place.name.c_str(), mode)) return false;
    syncFolder(place);
    const Descriptor directory = openDir(place);
    // What root makes is for others, too, whatever the shell that started this process takes away.
    return directory && (geteuid() != 0 || doneOrImpossible(fchmod(directory.get(), mode))) &&
           give(directory, owner);
}

/// A folder that is there already. Root's own inside one of the owner's was made for the owner.
bool adoptDir(const Place& place, const std::optional<Owner>& owner) {
    struct stat parent;
    const Descriptor directory = openDir(place);
    if (!directory || fstat(place.directory.get(), &parent)) return false;
    return !owner || parent.st_uid != owner->uid || give(directory, owner);
}

}  // namespace

std::string unfinishedName(const std::string& prefix) {
    static std::atomic<unsigned> count = 0;
    return prefix + std::to_string(getpid()) + "." + std::to_string(count++);
}

bool isAbandoned(const std::string& name, const std::string& prefix) {
    int process = 0, count = 0, end = 0;
    return name.starts_with(prefix) &&
           std::sscanf(name.c_str() + prefix.size(), "%d.%d%n", &process, &count, &end) == 2 &&
           prefix.size() + end == name.size() && kill(process, 0) && errno == ESRCH;
}

std::optional<Owner> treeOwner(const std::string& path) {
    std::optional<Owner> owner;
    for (std::size_t end = path.find('/', 1); end != path.npos; end = path.find('/', end + 1)) {
        struct stat status;
        if (lstat(path.substr(0, end).c_str(), &status) == 0 && status.st_uid != 0)
            owner = Owner{status.st_uid};
    }
    return owner;
}

std::string readFile(const std::string& path, std::optional<Owner> owner) {
    const Descriptor file(owner ? openFile(path, O_RDONLY, 0, owner)
                                : open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOCTTY));
    return readAll(file, path);
}

std::string readRegularFile(const std::string& path, std::optional<Owner> owner) {
    const Place place = find(path, owner);
    struct stat status;
    if (const Descriptor seen = openAt(place, O_PATH, 0); !seen || fstat(seen.get(), &status))
        throw OpenError(lastError(), path);
    if (!S_ISREG(status.st_mode))
        throw OpenError(std::make_error_code(std::errc::not_supported), path);
    return readAll(openAt(place, O_RDONLY | O_NONBLOCK, 0), path);
}

namespace {

void replace(const std::string& path, std::string_view text, std::optional<mode_t> mode,
             std::optional<Owner> owner, int (*put)(int, const char*, int, const char*)) {
    const Place place = find(path, owner);
    std::optional<struct stat> old;
    // Whoever may not write the file may not replace it either.
    if (const Descriptor file = openAt(place, O_WRONLY, 0)) {
        if (fstat(file.get(), &old.emplace())) throw OpenError(lastError(), path);
    } else if (!place.directory || place.name.empty() || errno != ENOENT) {
        throw OpenError(lastError(), path);
    }

    if (!owner) owner.emplace(keep);
    if (old && owner->uid == keep) owner->uid = old->st_uid;
    if (old && owner->gid == keep) owner->gid = old->st_gid;
    const mode_t rights = mode ? *mode : old ? old->st_mode & 07777 : 0644;
    if (!writeWhole(place, text, rights, *owner, put)) throw DataError(lastError(), path);
}

}  // namespace

void replaceFile(const std::string& path, std::string_view text, std::optional<mode_t> mode,
                 std::optional<Owner> owner) {
    replace(path, text, mode, owner, renameat);
}

void tryReplacingFile(const std::string& path, std::string_view text, std::optional<mode_t> mode,
                      std::optional<Owner> owner) {
    replace(path, text, mode, owner, [](int, const char*, int, const char*) { return 0; });
}

bool createFile(const std::string& path, std::string_view text, mode_t mode,
                std::optional<Owner> owner) {
    const Place place = find(path, owner);
    if (!place.directory) throw OpenError(lastError(), path);
    const auto put = [](int from, const char* name, int to, const char* newName) {
        const int result = renameat2(from, name, to, newName, RENAME_NOREPLACE);
        // What cannot do that has hard links.
        return result && errno == EINVAL ? linkat(from, name, to, newName, 0) : result;
    };
    if (writeWhole(place, text, mode, owner.value_or(Owner{keep}), put)) return true;
    if (errno == EEXIST) return false;
    throw DataError(lastError(), path);
}

bool ensureDir(const std::string& path, mode_t mode, std::optional<Owner> owner) {
    const Place place = find(path, owner);
    // Making comes second, since it waits for whoever is changing the folder around.
    return adoptDir(place, owner) || makeDir(place, mode, owner) ||
           (errno == EEXIST && adoptDir(place, owner));
}

bool createDir(const std::string& path, mode_t mode, std::optional<Owner> owner) {
    return makeDir(find(path, owner), mode, owner);
}

bool renameEntry(const std::string& from, const std::string& to, std::optional<Owner> owner) {
    if (!foreign(owner)) return std::rename(from.c_str(), to.c_str()) == 0;
    const Place source = find(from, owner, LastLink::Kept),
                target = find(to, owner, LastLink::Kept);
    return source.directory && target.directory &&
           renameat(source.directory.get(), source.name.c_str(), target.directory.get(),
                    target.name.c_str()) == 0;
}

bool removeEntry(const std::string& path, std::optional<Owner> owner) {
    if (!foreign(owner)) return std::remove(path.c_str()) == 0;
    const Place place = find(path, owner, LastLink::Kept);
    const auto remove = [&](int flags) {
        return unlinkat(place.directory.get(), place.name.c_str(), flags) == 0;
    };
    return place.directory && (remove(0) || (errno == EISDIR && remove(AT_REMOVEDIR)));
}

bool giveFile(const std::string& path, Owner owner, mode_t allowed) {
    const Descriptor file = openAt(find(path, owner), O_RDONLY, 0);
    struct stat status;
    if (!file || fstat(file.get(), &status)) return false;
    // Any change waits for whoever is writing into the file, and he may never stop.
    const bool isGiven =
        status.st_uid == owner.uid && (owner.gid == keep || status.st_gid == owner.gid);
    return (isGiven || fchown(file.get(), owner.uid, owner.gid) == 0) &&
           ((status.st_mode & 07777 & ~allowed) == 0 ||
            fchmod(file.get(), status.st_mode & allowed) == 0);
}

int openFile(const std::string& path, int flags, mode_t mode, std::optional<Owner> owner) {
    return openAt(find(path, owner), flags, mode).release();
}

}  // namespace safefile
