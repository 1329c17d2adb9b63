#include "testbed/machine/tokens.h"

#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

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
    news_ = checked(inotify_init1(IN_CLOEXEC), "inotify");
    end_ = checked(inotify_add_watch(news_, folder, IN_DELETE_SELF), folder);
    sharing_ = std::thread([this] { share(); });
}

Tokens::~Tokens() {
    inotify_rm_watch(news_, end_);
    sharing_.join();
    close(news_);
    umount2(modules, MNT_DETACH);
    fs::remove_all(folder);
}

/// Opens new files to everybody. The software behind the tokens makes them for their maker alone,
/// and the service, which is root, makes some.
void Tokens::share() const {
    alignas(inotify_event) char events[4096];
    for (;;) {
        const ssize_t size = ::read(news_, events, sizeof events);
        for (ssize_t at = 0; at < size;) {
            const auto& event = reinterpret_cast<const inotify_event&>(events[at]);
            if (event.wd == end_) return;
            if (event.mask & IN_CREATE)
                for (const auto& token : fs::directory_iterator(folder))
                    chmod((token.path() / event.name).c_str(), 0666);
            at += sizeof event + event.len;
        }
    }
}

std::string Tokens::add(const std::string& pin) const {
    const std::string made =
        run("softhsm2-util --init-token --free --label kvr --so-pin 12345678 --pin " + pin);
    // By this file's number programs tell whether others have changed the token. They overlook
    // changes made at the same time; without a number they look each time.
    for (const auto& token : fs::directory_iterator(folder)) {
        fs::remove(token.path() / "generation");
        fs::create_directory(token.path() / "generation");
        inotify_add_watch(news_, token.path().c_str(), IN_CREATE);
    }
    run(std::string("chmod -R a+rwX ") + folder);  // whoever plugs it in may use it
    const std::string slot = made.substr(made.rfind(' ') + 1, made.size() - made.rfind(' ') - 2);
    const std::string serial = run("softhsm2-util --show-slots | sed -n '/^Slot " + slot +
                                   "$/,/Serial/s/.*Serial number: *//p'");
    return serial.substr(0, serial.size() - 1);
}

}  // namespace testbed
