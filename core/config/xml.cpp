#include "core/config/xml.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <thread>
#include <unordered_map>
#include <utility>

#include "common/text.h"
#include "core/log/log.h"
#include "core/users/safefile.h"

namespace {

// Nobody nests this deep, and a hostile file must not exhaust the stack.
constexpr int maxDepth = 32;

// Nor the memory: small elements take forty times the room of their text. Thousands of profiles
// fit.
constexpr std::size_t longestText = 4 << 20;

/// Reads the elements of one text. It knows beforehand where elements end, for a search from each
/// "<" would take hours in a text made for that.
class Parser {
public:
    explicit Parser(std::string_view text) : text_(text) {
        for (std::size_t tag = text.find("</"); tag != text.npos; tag = text.find("</", tag + 2))
            if (const auto name = nameAt(tag + 2)) ends_[*name].push_back(tag);
    }

    /// Moves `at` behind the first element before `limit`. False when there is none, or none that
    /// ends; then only its "<" is passed, and counts as plain text.
    bool parse(std::size_t& at, std::size_t limit, XMLTag& tag, int depth = 0) const {
        at = std::min(text_.find('<', at), limit);
        if (at == limit) return false;
        const auto name = nameAt(++at);
        if (!name) return false;
        tag.name = *name;
        const std::size_t begin = at + name->size() + 1;
        const std::size_t end = findEnd(*name, begin);
        if (end >= limit) return false;

        at = begin;
        while (at < end && depth < maxDepth) {
            XMLTag child;
            if (parse(at, end, child, depth + 1) &&
                !(child.value.empty() && child.children.empty()))
                tag.children.push_back(std::move(child));
        }
        // With a copy at each level, nested elements would take many times the room of their file.
        if (tag.children.empty()) tag.value = text_.substr(begin, end - begin);
        at = end + name->size() + 3;
        return true;
    }

private:
    /// What stands before the next ">". Nothing when another "<" comes first.
    std::optional<std::string_view> nameAt(std::size_t begin) const {
        const std::size_t end = text_.find_first_of("<>", begin);
        if (end == text_.npos || text_[end] == '<') return {};
        return text_.substr(begin, end - begin);
    }

    /// The first end tag of that name, or npos.
    std::size_t findEnd(std::string_view name, std::size_t from) const {
        const auto ends = ends_.find(name);
        if (ends == ends_.end()) return text_.npos;
        const auto end = std::ranges::lower_bound(ends->second, from);
        return end == ends->second.end() ? text_.npos : *end;
    }

    std::string_view text_;
    std::unordered_map<std::string_view, std::vector<std::size_t>> ends_;  // positions by name
};

void print(const XMLTag& tag, std::size_t depth, std::string& out) {
    out.append(depth, '\t').append("<").append(tag.name).append(">");
    if (tag.children.empty()) {
        out += tag.value;
    } else {
        out += '\n';
        for (const XMLTag& child : tag.children) print(child, depth + 1, out);
        out.append(depth, '\t');
    }
    out.append("</").append(tag.name).append(">\n");
}

/// Whether a document has this root and nothing beside it. Otherwise a byte of it was lost or
/// changed, and what was read is not all that stood there.
bool holdsOnly(std::string_view text, const std::string& root) {
    const std::string begin = "<" + root + ">", end = "</" + root + ">";
    const std::string_view document = kvr::trim(text);
    return document.starts_with(begin) && document.find(end) == document.size() - end.size();
}

/// The callers know the texts; the log tells which file it was, and why.
[[noreturn]] void fail(const char* text, const std::system_error& reason) {
    kvr::log::error("%s") % reason.what();
    throw std::runtime_error(text);
}

}  // namespace

bool XMLTag::Load(std::string_view text) {
    *this = {};
    std::size_t at = 0;
    return Parser(text).parse(at, text.size(), *this);
}

std::string XMLTag::Store() const {
    std::string out;
    print(*this, 0, out);
    return out;
}

std::vector<XMLTag*> XMLTag::FindTag(std::string_view name) {
    std::vector<XMLTag*> found;
    for (XMLTag& child : children)
        if (child.name == name) found.push_back(&child);
    return found;
}

const std::string* XMLTag::TextOf(std::string_view name) const {
    for (const XMLTag& child : children)
        if (child.name == name) return &child.value;
    return nullptr;
}

XMLTag& XMLTag::Add(XMLTag tag) {
    return children.emplace_back(std::move(tag));
}

void XMLTag::Del(const XMLTag* tag) {
    const auto removed = children.remove_if([tag](const XMLTag& child) { return &child == tag; });
    if (removed && children.empty()) value = "\n";
}

XML::FileLock::~FileLock() {
    if (file_ >= 0) close(file_);
}

void XML::Lock() {
    using namespace std::chrono_literals;
    const std::string path = path_ + ".lock";
    const auto owner = safefile::treeOwner(path);
    const int file = safefile::openFile(path, O_RDONLY | O_CREAT, 0600, owner);
    if (file < 0) return;  // whoever cannot make it cannot write the store either
    if (owner) safefile::giveFile(path, *owner);
    lock_ = FileLock(file);
    for (const auto end = std::chrono::steady_clock::now() + 5s; flock(file, LOCK_EX | LOCK_NB);) {
        if (std::chrono::steady_clock::now() > end) throw std::runtime_error("occupied");
        std::this_thread::sleep_for(2ms);
    }
}

void XML::Load() {
    if (!locked_) return;
    std::string text;
    try {
        text = safefile::readFile(path_, safefile::treeOwner(path_));
    } catch (const std::system_error& error) {
        fail("file not found", error);
    }
    if (text.size() > longestText) {
        root = {};
        damaged_ = true;
        kvr::log::error("%s is damaged: it has more than 4 MB") % path_;
    } else {
        damaged_ = !(root.Load(text) && holdsOnly(text, root.name)) && !kvr::trim(text).empty();
        if (damaged_) kvr::log::error("%s is damaged: it is not one whole element") % path_;
    }
    locked_ = false;
}

void XML::write(std::size_t spare, std::optional<mode_t> mode,
                decltype(safefile::replaceFile)* replace) const {
    if (locked_) throw std::runtime_error("locked");
    if (damaged_) throw std::runtime_error("damaged");
    std::string text = root.Store();
    text.append(spare, '\n');
    if (text.size() > longestText) {
        kvr::log::error("%s stays as it is: it has no room beyond 4 MB") % path_;
        throw std::runtime_error("too long");
    }
    try {
        replace(path_, text, mode, safefile::treeOwner(path_));
    } catch (const safefile::OpenError& error) {
        fail("open failed", error);
    } catch (const safefile::DataError& error) {
        fail("write failed", error);
    }
}

void XML::Store(std::optional<mode_t> mode) {
    write(0, mode, safefile::replaceFile);
    locked_ = true;
}

void XML::Check(std::size_t spare) const {
    write(spare, 0600, safefile::tryReplacingFile);
}
