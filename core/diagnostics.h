// What the makers need to look into a user's problem, in one zip file.
#pragma once

#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/api.h"

struct zip;
struct zip_source;

namespace kvr::diagnostics {

/// A zip file in the making. Failures are kept as texts, and what can be added still is.
///
/// Only its owner may read the file. It appears, or replaces an older one, when it is saved.
class KVR_API Archive {
public:
    Archive() = default;
    explicit Archive(const std::string& path) { open(path); }
    Archive(const Archive&) = delete;
    Archive& operator=(const Archive&) = delete;
    ~Archive();  // saves what is open

    /// Begins anew: drops what is open, and all errors.
    bool open(const std::string& path);
    bool open() { return open(path_); }

    /// The file as it is now; it may be gone before the archive is saved.
    bool addFile(const std::string& path, const std::string& name);
    /// The directory with all that is in it, except links and special files.
    bool addDir(const std::string& path, const std::string& name);
    /// A text made from the file at `path`.
    bool addText(std::string_view text, const std::string& path, const std::string& name);

    /// Tells how far `save` is, from 0 to 1. A callback that throws ends it.
    Archive& withProgressCallback(void (*callback)(double));
    /// After a failure to write, the archive is still open.
    bool save();
    void discard();

    bool hasErrors() const { return !errors_.empty(); }
    std::string getLastError() const { return hasErrors() ? errors_.back() : ""; }
    void putError(const std::string& error, const std::string& path = {});

    static bool exists(const std::string& path);

private:
    struct Discard {
        void operator()(zip* archive) const;
    };

    bool add(zip_source* source, const std::string& path, const std::string& name);

    std::string path_, temporary_;
    std::unique_ptr<zip, Discard> archive_;
    std::vector<std::string> errors_;
    void (*progress_)(double) = nullptr;
    std::exception_ptr interruption_;  // what the callback threw
};

/// Adds the logs, settings, certificates and keys of the system and the user, without the passwords
/// in them. False when the archive has errors, such as a missing file.
KVR_API bool gather(Archive& archive, bool crashReports);

}  // namespace kvr::diagnostics
