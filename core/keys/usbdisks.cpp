// Removable disks, as the kernel tells of them: which block devices hang on USB, and where those
// are mounted.

#include <glob.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "common/text.h"
#include "core/keys/storagesmanager.h"
#include "core/log/log.h"

namespace fs = std::filesystem;
namespace log = kvr::log;

namespace {

struct Device {
    std::string node;  // such as /dev/sdb1
    std::string name;  // vendor and model
};

std::vector<std::string> scan(const std::string& pattern) {
    log::debug("Scan path \"%s\"") % pattern;
    glob_t found = {};
    glob(pattern.c_str(), 0, nullptr, &found);
    const std::vector<std::string> paths(found.gl_pathv, found.gl_pathv + found.gl_pathc);
    globfree(&found);
    return paths;
}

std::string lastComponent(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

std::string firstLine(const std::string& path) {
    std::string line;
    std::getline(std::ifstream(path), line);
    return std::string(kvr::trim(line));
}

/// The partitions of matching disks, or a disk that has none.
void getStoragesForBlock(const std::string& pattern, std::vector<Device>& devices) {
    for (const std::string& disk : scan(pattern)) {
        const std::string name =
            firstLine(disk + "/device/vendor") + " " + firstLine(disk + "/device/model");
        auto nodes = scan(disk + "/" + lastComponent(disk) + "*");
        if (nodes.empty()) nodes.push_back(disk);
        for (const std::string& node : nodes) {
            devices.push_back({"/dev/" + lastComponent(node), std::string(kvr::trim(name))});
            log::debug("Found key storage: \"%s\" (%s)") % devices.back().node %
                devices.back().name;
        }
    }
}

std::vector<Device> usbDevices() {
    constexpr char hosts[] = "/proc/scsi/usb-storage";  // not with every kernel
    std::vector<Device> devices;
    std::error_code missing;
    fs::directory_iterator host(hosts, missing);
    if (missing) {
        getStoragesForBlock("/sys/bus/usb/drivers/usb-storage/*:*/host*/target*/*:*/block/*",
                            devices);
        return devices;
    }
    log::debug("Read dir \"%s\"") % hosts;
    for (const auto& entry : host)
        for (const auto& disk :
             scan("/sys/class/scsi_disk/" + entry.path().filename().string() + ":*"))
            getStoragesForBlock(disk + "/device/block/*", devices);
    return devices;
}

/// "/media/My\040Disk", as the table of mounts has it, is "/media/My Disk".
void replaceOctaCodes(std::string& text) {
    for (std::size_t at = 0; (at = text.find('\\', at)) != text.npos; ++at) {
        const long code = std::strtol(text.substr(at + 1, 3).c_str(), nullptr, 8);
        if (code) text.replace(at, 4, 1, static_cast<char>(code));
    }
}

}  // namespace

unsigned StoragesManager::getUsbStoragesList(std::vector<StorageInfo>& list) {
    log::debug("Get usb key storages list");
    std::vector<Device> devices = usbDevices();
    std::ifstream mounts("/proc/mounts");
    if (!mounts) log::error("Cannot open \"/proc/mounts\"");

    const std::size_t before = list.size();
    for (std::string line; std::getline(mounts, line);) {
        std::string node, mountPoint;
        std::istringstream(line) >> node >> mountPoint;
        const auto device = std::ranges::find(devices, node, &Device::node);
        if (device == devices.end()) continue;
        replaceOctaCodes(mountPoint);
        const std::string name =
            kvr::printable(device->name + " [" + lastComponent(mountPoint) + "]");
        log::debug("Retain key storage: \"%s\" (%s)") % mountPoint % name;
        list.push_back(fillStorageInfo(KeyStorage::USB_FLASH, mountPoint, name));
        devices.erase(device);
    }
    return static_cast<unsigned>(list.size() - before);
}
