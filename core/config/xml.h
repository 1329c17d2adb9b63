// The tree of elements in which the profile store and the system configuration file are kept.
//
// Their format is a small subset of XML: an element has a name and either a text or children. There
// are no attributes, declarations, comments or escapes, so
//   - a text cannot hold "<",
//   - an element cannot hold a descendant of its own name,
//   - an element with nothing in it is gone after the next load; one that has to stay holds a line
//   end.
#pragma once

#include <sys/types.h>

#include <list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/users/safefile.h"

struct XMLTag {
    std::string name;
    std::string value;  // the text; empty or of no account while there are children
    std::list<XMLTag> children;

    XMLTag() = default;
    explicit XMLTag(std::string name) : XMLTag(std::move(name), "\n") {}
    XMLTag(std::string name, std::string value) : name(std::move(name)), value(std::move(value)) {}

    /// Becomes the first element in a text. False when it has no end; then only its name is taken.
    bool Load(std::string_view text);
    /// One element a line, indented with tabs.
    std::string Store() const;

    /// All children of that name, in order.
    std::vector<XMLTag*> FindTag(std::string_view name);
    /// The text of the first child of that name, or null.
    const std::string* TextOf(std::string_view name) const;
    XMLTag& Add(XMLTag tag);
    void Del(const XMLTag* tag);
};

/// A document and its file. Whoever changes one loads it, changes the tree and stores it once.
///
/// Failures are std::runtime_error: "file not found", "locked" (not loaded since the last Store),
/// "open failed", "write failed", "too long" for more than 4 MB, and "damaged": what was loaded is
/// not all that the file holds, and storing would lose the rest.
class XML {
public:
    explicit XML(std::string path) : path_(std::move(path)) {}

    XMLTag root;

    /// For whoever goes on to change the file: other processes wait until this object is gone.
    /// After a few seconds they fail with "occupied", so nobody can hold up the service for ever.
    void Lock();
    void Load();
    void Store(std::optional<mode_t> mode = {});  // the file's mode stays as it is unless given
    /// Fails as Store would now, or after so many more bytes have gone to the same disk.
    void Check(std::size_t spare) const;
    bool IsDamaged() const { return damaged_; }

private:
    /// An open file with a lock on it.
    class FileLock {
    public:
        explicit FileLock(int file = -1) : file_(file) {}
        FileLock(FileLock&& other) noexcept : file_(std::exchange(other.file_, -1)) {}
        FileLock& operator=(FileLock&& other) noexcept {
            std::swap(file_, other.file_);
            return *this;
        }
        ~FileLock();

    private:
        int file_;
    };

    void write(std::size_t spare, std::optional<mode_t> mode,
               decltype(safefile::replaceFile)* replace) const;

    std::string path_;
    FileLock lock_;
    bool locked_ = true;
    bool damaged_ = false;
};
