/*
 * Moves the process into network and mount namespaces of its own and covers the system's
 * changeable folders there. Needed paths are held open before the covering and bound back
 * afterwards; /etc is filled with a copy, so it can be changed freely. addUser edits that copy and
 * creates a home folder, so enterOwnMachine has to come first, or it would change the real system.
 */
#include "testbed/machine/machine.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include "testbed/gateway/program.h"
#include "testbed/tunnel/network.h"

namespace testbed {
namespace {

namespace fs = std::filesystem;

void mountAt(const fs::path& place, const char* what, const char* type, unsigned long flags,
             const char* data = nullptr) {
    checked(mount(what, place.c_str(), type, flags, data), place.c_str());
}

/// A file or folder as it is now, whatever will hide it.
class Kept {
public:
    explicit Kept(const fs::path& path)
        : path_(fs::canonical(path)),
          inode_(checked(open(path_.c_str(), O_PATH | O_CLOEXEC), path_.c_str())) {}
    Kept(Kept&& other) noexcept
        : path_(std::move(other.path_)), inode_(std::exchange(other.inode_, -1)) {}
    ~Kept() { close(inode_); }

    void showAgain() const {
        // Nothing to do when the path was not covered and still leads to the same inode.
        if (fs::exists(path_) && fs::equivalent(path_, inode())) return;
        fs::create_directories(path_.parent_path());
        // A bind mount needs a target of the same sort: a folder for a folder, a file for anything
        // else.
        fs::is_directory(inode()) ? void(fs::create_directory(path_))
                                  : std::ofstream(path_).close();
        mountAt(path_, inode().c_str(), nullptr, MS_BIND | MS_REC);
    }
    /// For other processes, too.
    std::string inode() const {
        return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(inode_);
    }

private:
    fs::path path_;
    int inode_;
};

}  // namespace

void enterOwnMachine(const std::vector<fs::path>& kept) {
    enterNewNetwork();
    checked(unshare(CLONE_NEWNS), "the right to mount folders of its own");
    // Without this, mounts made here could spread to the outside where the system shares its
    // mounts.
    mountAt("/", "none", nullptr, MS_REC | MS_PRIVATE);

    // These must be opened before the mounts below, which may hide their paths.
    std::vector<Kept> needed;
    for (const char* built : {TESTBED "/..", TESTBED_PROGRAMS "/.."}) needed.emplace_back(built);
    for (const fs::path& path : kept) needed.emplace_back(path);
    const Kept etc("/etc");

    for (const char* place : {"/tmp", "/dev/shm"}) mountAt(place, "tmpfs", "tmpfs", 0, "mode=1777");
    for (const char* place : {"/etc", "/var/log", "/home", "/root"})
        mountAt(place, "tmpfs", "tmpfs", 0, "mode=0755");
    // The descriptor still leads to the covered /etc. The copy keeps owners and modes, and "/."
    // brings hidden files along.
    run("cp -a " + etc.inode() + "/. /etc");
    // Comes after the copy, so that a kept path inside /etc covers its copied version.
    for (const Kept& one : needed) one.showAgain();

    setenv("KVR_LOCALES", TESTBED_PROGRAMS "/../core/po/locale", 1);
    fs::remove_all("/etc/kvr");
    for (const char* store : {"ca", "crl", "tlsca"})
        fs::create_directories(fs::path("/etc/kvr/cert") / store);
    fs::copy(TESTBED "/../common/keys.conf", "/etc/kvr");
    fs::copy(TESTBED "/../core/defconfig", "/etc/kvr");
    fs::copy(TESTBED "/../core/request/forms", "/etc/kvr/paper-request-forms",
             fs::copy_options::recursive);
}

void addUser(const std::string& name, uid_t id) {
    const std::string number = std::to_string(id), home = "/home/" + name;
    // Whoever has the name or the number on the outside is not known here.
    for (const std::string file : {"/etc/passwd", "/etc/group"})
        run("sed -i -E '/^(" + name + ":|[^:]*:[^:]*:" + number + ":)/d' " + file);
    // The temporary stream closes at the end of the statement, so the entry is on file before the
    // next step.
    std::ofstream("/etc/passwd", std::ios::app)
        << name << ":x:" << number << ':' << number << "::" << home << ":/bin/sh\n";
    std::ofstream("/etc/group", std::ios::app) << name << ":x:" << number << ":\n";
    fs::create_directory(home);
    checked(chown(home.c_str(), id, id), home.c_str());
}

}  // namespace testbed
