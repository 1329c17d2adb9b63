// A removable disk, on a machine of one's own (testbed/machine/machine.h).
#pragma once

#include <filesystem>
#include <string>

#include "testbed/certificates/openssl.h"

namespace testbed {

/// Plugged in and mounted for as long as it lives. The kernel seems to know it, too.
class Stick {
public:
    explicit Stick(const std::string& name) : path("/tmp/" + name), disk_(disks + name) {
        run("mkdir -p " + path + " && mount -t tmpfs /dev/" + name + "1 " + path);
        run("mountpoint -q /sys/bus || mount -t tmpfs none /sys/bus");
        std::filesystem::create_directories(disk_ + "/" + name + "1");
    }
    Stick(const Stick&) = delete;
    Stick& operator=(const Stick&) = delete;
    ~Stick() { run("rm -r " + disk_ + " && umount " + path); }

    const std::string path;

private:
    static constexpr const char* disks =
        "/sys/bus/usb/drivers/usb-storage/1-1:1.0/host6/target6:0:0/6:0:0:0/block/";
    const std::string disk_;
};

}  // namespace testbed
