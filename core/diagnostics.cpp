#include "core/diagnostics.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>

#include <boost/regex.hpp>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <system_error>

#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "platform/crashreports.h"

namespace fs = std::filesystem;

namespace kvr::diagnostics {
namespace {

/// Up to this size a file is read when it is added. A longer one, which can only be a log, stays
/// open instead.
constexpr std::uintmax_t shortFile = 1 << 20;

/// The text of one of libzip's codes and of errno.
std::string errorText(int code) {
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const std::string text = zip_error_strerror(&error);
    zip_error_fini(&error);
    return text;
}

zip_source_t* textSource(zip* archive, std::string_view text) {
    if (text.empty()) return zip_source_buffer(archive, nullptr, 0, false);
    void* copy = std::malloc(text.size());  // libzip frees it
    if (!copy) return nullptr;
    std::memcpy(copy, text.data(), text.size());
    zip_source_t* source = zip_source_buffer(archive, copy, text.size(), true);
    if (!source) std::free(copy);
    return source;
}

zip_source_t* fileSource(zip* archive, const std::string& path, std::uintmax_t size) {
    std::FILE* file = std::fopen(path.c_str(), "rbe");  // libzip closes it
    if (!file) throw std::system_error(errno, std::generic_category());
    zip_source_t* source = zip_source_filep(archive, file, 0, static_cast<zip_int64_t>(size));
    if (!source) std::fclose(file);
    return source;
}

}  // namespace

void Archive::Discard::operator()(zip* archive) const {
    zip_discard(archive);
}

Archive::~Archive() {
    try {
        save();
    } catch (...) {
        // Thrown by a progress callback; there is nobody left to tell.
    }
    discard();
}

bool Archive::open(const std::string& path) {
    discard();
    errors_.clear();
    path_ = path;
    // libzip gives its file the rights of the one in its place.
    std::string temporary = path + ".XXXXXX";
    const int file = mkostemp(temporary.data(), O_CLOEXEC);
    if (file < 0) {
        putError(errorText(ZIP_ER_OPEN), path);
        return false;
    }
    close(file);
    temporary_ = temporary;
    int code = ZIP_ER_OK;
    archive_.reset(zip_open(temporary.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code));
    if (!archive_) putError(errorText(code), path);
    return archive_ != nullptr;
}

bool Archive::addFile(const std::string& path, const std::string& name) {
    if (!archive_) return false;
    try {
        const std::uintmax_t size = fs::file_size(path);
        if (size <= shortFile) return addText(safefile::readFile(path), path, name);
        return add(fileSource(archive_.get(), path, size), path, name);
    } catch (const std::system_error& error) {
        putError(error.code().message(), path);
        return false;
    }
}

bool Archive::addText(std::string_view text, const std::string& path, const std::string& name) {
    return archive_ && add(textSource(archive_.get(), text), path, name);
}

bool Archive::add(zip_source* source, const std::string& path, const std::string& name) {
    zip* const archive = archive_.get();
    const zip_int64_t index =
        source ? zip_file_add(archive, name.c_str(), source, ZIP_FL_OVERWRITE) : -1;
    if (index < 0) {
        putError(zip_strerror(archive), path);
        zip_source_free(source);
        return false;
    }
    struct stat status;
    if (stat(path.c_str(), &status) == 0)
        zip_file_set_mtime(archive, static_cast<zip_uint64_t>(index), status.st_mtime, 0);
    return true;
}

bool Archive::addDir(const std::string& path, const std::string& name) {
    if (!archive_) return false;
    std::error_code error;
    fs::directory_iterator entry(path, error);
    if (error) {
        putError(error.message(), path);
        return false;
    }
    if (zip_dir_add(archive_.get(), name.c_str(), 0) < 0) {
        putError(zip_strerror(archive_.get()), path);
        return false;
    }
    for (; entry != fs::directory_iterator(); entry.increment(error)) {
        const std::string file = entry->path().filename();
        const fs::file_type type = entry->symlink_status(error).type();
        if (type == fs::file_type::regular) addFile(path + "/" + file, name + "/" + file);
        if (type == fs::file_type::directory) addDir(path + "/" + file, name + "/" + file);
    }
    if (error) putError(error.message(), path);
    return true;
}

Archive& Archive::withProgressCallback(void (*callback)(double)) {
    if (!callback || !archive_) return *this;
    progress_ = callback;
    // No exception may pass through libzip: it is kept until libzip has stopped.
    const auto progress = [](zip*, double done, void* self) {
        auto& archive = *static_cast<Archive*>(self);
        try {
            if (!archive.interruption_) archive.progress_(done);
        } catch (...) {
            archive.interruption_ = std::current_exception();
        }
    };
    const auto cancelled = [](zip*, void* self) -> int {
        return static_cast<Archive*>(self)->interruption_ != nullptr;
    };
    zip_register_progress_callback_with_state(archive_.get(), 0.001, progress, nullptr, this);
    zip_register_cancel_callback_with_state(archive_.get(), cancelled, nullptr, this);
    return *this;
}

bool Archive::save() {
    if (!archive_) return true;
    interruption_ = nullptr;
    const bool written = zip_close(archive_.get()) == 0;
    if (written) static_cast<void>(archive_.release());
    if (interruption_) {
        try {
            std::rethrow_exception(interruption_);
        } catch (const std::exception& error) {
            putError(error.what());
        }
    } else if (!written) {
        putError(zip_strerror(archive_.get()));
    } else if (std::rename(temporary_.c_str(), path_.c_str()) == 0) {
        temporary_.clear();
        return true;
    } else {
        putError(errorText(ZIP_ER_RENAME), path_);
    }
    if (written) discard();
    return false;
}

void Archive::discard() {
    archive_.reset();
    if (!temporary_.empty()) unlink(temporary_.c_str());
    temporary_.clear();
}

void Archive::putError(const std::string& error, const std::string& path) {
    errors_.push_back(path.empty() ? error : error + " (" + path + ")");
}

bool Archive::exists(const std::string& path) {
    return access(path.c_str(), R_OK) == 0;
}

bool gather(Archive& archive, bool crashReports) {
    const std::string user = Personals::HomeDir("") + "/.kvr/";
    const auto addWithoutSecrets = [&](const std::string& path, const char* name,
                                       const char* secrets) {
        try {
            const std::string text = safefile::readFile(path);
            archive.addText(boost::regex_replace(text, boost::regex(secrets), "$1"), path, name);
        } catch (const std::system_error& error) {
            archive.putError(error.code().message(), path);
        }
    };

    archive.addFile("/var/log/kvr.log", "kvr.log");
    if (Archive::exists("/var/log/kvr.log.1")) archive.addFile("/var/log/kvr.log.1", "kvr.log.1");
    archive.addFile("/var/log/kvrtls.log", "kvrtls.log");
    // Saved passwords are encrypted with a key that every installation has.
    addWithoutSecrets(user + "cfg", "configuration",
                      R"((<(PROXY_PASSWORD|USER_PASSWORD|KEY_PASSWORD|KEY_PIN)>).*?(?=</\2>|\z))");
    archive.addFile(user + "settings.conf", "settings");
    archive.addFile(user + "protected-resources.json", "protected-resources");
    archive.addDir(user + "cert", "certificates");
    archive.addDir("/etc/kvr/cert", "etc-data/cert");
    archive.addDir("/etc/kvr/key", "etc-data/key");
    archive.addFile("/etc/kvr/settings-general.json", "etc-data/general-settings");
    addWithoutSecrets("/etc/kvr/settings-proxy-velt.json", "etc-data/proxy-settings",
                      R"(("auth_password"\s*:\s*")(?:[^"\\]++|\\.)*+)");
    archive.addFile("/etc/kvr/settings-tlsGlobal.json", "etc-data/global-tls-settings");
    archive.addFile("/etc/kvr/tls-servers.json", "etc-data/tls-servers");
    if (crashReports) {
        if (const auto reports = platform::crashReports())
            archive.addText(*reports, "", "DiagnosticReports/coredumps.txt");
        else
            archive.putError(std::strerror(ENOENT), "coredumpctl");
    }
    return !archive.hasErrors();
}

}  // namespace kvr::diagnostics
