#include "core/xml.h"

#include <stdexcept>
#include <utility>

#include "core/log/log.h"
#include "core/safefile.h"

namespace {

// Nobody nests this deep, and a hostile file must not exhaust the stack.
constexpr int maxDepth = 32;

/// Takes the first element off `text`. False when there is none, or none that ends; then only its
/// "<" is taken off, and it counts as plain text.
bool parse(std::string_view& text, XMLTag& tag, int depth) {
    text.remove_prefix(std::min(text.find('<'), text.size()));
    if (text.empty()) return false;
    text.remove_prefix(1);
    const std::size_t close = text.find('>');
    if (close == text.npos) return false;
    tag.name = text.substr(0, close);
    const std::string endTag = "</" + tag.name + ">";
    const std::size_t end = text.find(endTag, close);
    if (end == text.npos) return false;

    std::string_view inside = text.substr(close + 1, end - close - 1);
    text.remove_prefix(end + endTag.size());
    tag.value = inside;
    while (!inside.empty() && depth < maxDepth) {
        XMLTag child;
        if (parse(inside, child, depth + 1) && !child.value.empty())
            tag.children.push_back(std::move(child));
    }
    return true;
}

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

/// The callers know the texts; the log tells which file it was, and why.
[[noreturn]] void fail(const char* text, const std::system_error& reason) {
    kvr::log::error("%s") % reason.what();
    throw std::runtime_error(text);
}

}  // namespace

bool XMLTag::Load(std::string_view text) {
    *this = {};
    return parse(text, *this, 0);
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

void XML::Load() {
    if (!locked_) return;
    std::string text;
    try {
        text = safefile::readFile(path_, safefile::treeOwner(path_));
    } catch (const std::system_error& error) {
        fail("file not found", error);
    }
    damaged_ = !root.Load(text) && text.find('<') != text.npos;
    if (damaged_) kvr::log::error("%s is damaged: its first element has no end") % path_;
    locked_ = false;
}

void XML::Store(std::optional<mode_t> mode) {
    if (locked_) throw std::runtime_error("locked");
    if (damaged_) throw std::runtime_error("damaged");
    try {
        safefile::replaceFile(path_, root.Store(), mode, safefile::treeOwner(path_));
    } catch (const safefile::OpenError& error) {
        fail("open failed", error);
    } catch (const safefile::DataError& error) {
        fail("write failed", error);
    }
    locked_ = true;
}
