#include "testbed/machine/tokens.h"

#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "testbed/certificates/openssl.h"
#include "testbed/gateway/program.h"

namespace testbed {

namespace fs = std::filesystem;

/// A folder of the system that this machine alone can add to.
constexpr const char* modules = "/usr/lib64";

Tokens::Tokens() {
    const fs::path place = modules, loader = "ld-linux-x86-64.so.2";  // all that it held
    const fs::path target = fs::read_symlink(place / loader);
    checked(mount("tmpfs", place.c_str(), "tmpfs", 0, "mode=0755"), place.c_str());
    fs::create_symlink(target, place / loader);
    fs::create_symlink("/usr/lib/softhsm/libsofthsm2.so", place / "libisbc_pkcs11_main.so");

    fs::create_directory(folder);
    const std::string settings = "/etc/softhsm/softhsm2.conf";
    std::ofstream(settings) << "directories.tokendir = " << folder << "\nlog.level = ERROR\n";
    fs::permissions("/etc/softhsm", fs::perms(0755));
    fs::permissions(settings, fs::perms(0644));
    fs::permissions(folder, fs::perms(01777));
}

Tokens::~Tokens() {
    umount2(modules, MNT_DETACH);
    fs::remove_all(folder);
}

std::string Tokens::add(const std::string& pin) const {
    const std::string made =
        run("softhsm2-util --init-token --free --label kvr --so-pin 12345678 --pin " + pin);
    // By this file's number programs tell whether others have changed the token. They overlook
    // changes made at the same time; without a number they look each time.
    for (const auto& token : fs::directory_iterator(folder)) {
        fs::remove(token.path() / "generation");
        fs::create_directory(token.path() / "generation");
    }
    run(std::string("chmod -R a+rwX ") + folder);  // whoever plugs it in may use it
    const std::string slot = made.substr(made.rfind(' ') + 1, made.size() - made.rfind(' ') - 2);
    const std::string serial = run("softhsm2-util --show-slots | sed -n '/^Slot " + slot +
                                   "$/,/Serial/s/.*Serial number: *//p'");
    return serial.substr(0, serial.size() - 1);
}

void Tokens::share() const {
    if (checked(fork(), "fork") != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const int news = inotify_init1(IN_CLOEXEC);
    for (const auto& token : fs::directory_iterator(folder))
        inotify_add_watch(news, token.path().c_str(), IN_CREATE);
    char events[4096];
    std::error_code ignored;  // a file may be gone again
    while (::read(news, events, sizeof events) > 0)
        for (const auto& token : fs::directory_iterator(folder, ignored))
            for (const auto& file : fs::directory_iterator(token, ignored))
                fs::permissions(file, fs::perms(0666), fs::perm_options::add, ignored);
    _exit(0);
}

}  // namespace testbed
