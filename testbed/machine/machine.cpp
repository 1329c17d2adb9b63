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

/// A folder as it is now, whatever will hide it.
class Folder {
public:
    explicit Folder(fs::path path)
        : path_(std::move(path)),
          folder_(checked(open(path_.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC), path_.c_str())) {}
    Folder(Folder&& other) noexcept
        : path_(std::move(other.path_)), folder_(std::exchange(other.folder_, -1)) {}
    ~Folder() { close(folder_); }

    void showAgain() const {
        if (fs::exists(path_) && fs::equivalent(path_, inode())) return;
        fs::create_directories(path_);
        mountAt(path_, inode().c_str(), nullptr, MS_BIND | MS_REC);
    }
    /// For other processes, too.
    std::string inode() const {
        return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(folder_);
    }

private:
    fs::path path_;
    int folder_;
};

}  // namespace

void enterOwnMachine(const std::vector<fs::path>& kept) {
    std::vector<Folder> folders;
    for (const char* built : {TESTBED, TESTBED_PROGRAMS}) folders.emplace_back(built);
    for (const fs::path& path : kept) folders.emplace_back(path);
    const Folder etc("/etc");

    enterNewNetwork();
    checked(unshare(CLONE_NEWNS), "the right to mount folders of its own");
    mountAt("/", "none", nullptr, MS_REC | MS_PRIVATE);
    for (const char* place : {"/tmp", "/dev/shm"}) mountAt(place, "tmpfs", "tmpfs", 0, "mode=1777");
    for (const char* place : {"/etc", "/var/log", "/home", "/root"})
        mountAt(place, "tmpfs", "tmpfs", 0, "mode=0755");
    run("cp -a " + etc.inode() + "/. /etc");
    for (const Folder& folder : folders) folder.showAgain();

    fs::remove_all("/etc/kvr");
    for (const char* store : {"ca", "crl", "tlsca"})
        fs::create_directories(fs::path("/etc/kvr/cert") / store);
    fs::copy(TESTBED "/../common/keys.conf", "/etc/kvr");
    fs::copy(TESTBED "/../core/defconfig", "/etc/kvr");
}

void addUser(const std::string& name, uid_t id) {
    const std::string number = std::to_string(id), home = "/home/" + name;
    std::ofstream("/etc/passwd", std::ios::app)
        << name << ":x:" << number << ':' << number << "::" << home << ":/bin/sh\n";
    std::ofstream("/etc/group", std::ios::app) << name << ":x:" << number << ":\n";
    fs::create_directory(home);
    checked(chown(home.c_str(), id, id), home.c_str());
}

}  // namespace testbed
