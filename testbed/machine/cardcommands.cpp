/*
 * Answers card commands from a tree of files held in memory. answer() splits the bytes into a
 * Command and hands it to one method per instruction; the methods share the current directory and
 * file, which selected() sets, and the login state. A file must therefore be selected, and the PIN
 * given, before it can be read or written. The counters and the login state are atomic so that
 * another thread can watch or change them, but the tree and the selection have no lock.
 */
#include "testbed/machine/cardcommands.h"

#include <algorithm>
#include <map>

namespace testbed {
namespace {

using Bytes = CardCommands::Bytes;

// Status words
constexpr std::uint16_t done = 0x9000, wrongPin = 0x6300, notAllowed = 0x6982,
                        noFileSelected = 0x6986, notFound = 0x6A82, noRoom = 0x6A84,
                        exists = 0x6A89, unknownCommand = 0x6D00, brokenMemory = 0x6581,
                        gone = 0x6F00;

// Tags of what describes a file
constexpr std::uint8_t sizeTag = 0x80, kindTag = 0x82, idTag = 0x83, securityTag = 0x86;
constexpr std::uint8_t directoryKind = 0x38, fileKind = 0x01;

// The status word follows the data, high byte first: 0x6A82 ends the answer with 6A 82.
Bytes status(std::uint16_t word, Bytes data = {}) {
    data.insert(data.end(),
                {static_cast<std::uint8_t>(word >> 8), static_cast<std::uint8_t>(word)});
    return data;
}

// Needs at least two bytes; callers check or guarantee that.
std::uint16_t number(std::span<const std::uint8_t> bytes) {
    return static_cast<std::uint16_t>(bytes[0] << 8 | bytes[1]);
}
Bytes bytesOf(std::size_t number) {
    return {static_cast<std::uint8_t>(number >> 8), static_cast<std::uint8_t>(number)};
}

// The length takes one byte, so a value may have at most 255.
void addField(Bytes& to, std::uint8_t tag, const Bytes& value) {
    to.insert(to.end(), {tag, static_cast<std::uint8_t>(value.size())});
    to.insert(to.end(), value.begin(), value.end());
}

}  // namespace

struct CardCommands::Command {
    explicit Command(std::span<const std::uint8_t> bytes)
        : code(bytes[1]), p1(bytes[2]), p2(bytes[3]) {
        // With more than five bytes the fifth is the length of the data, cut to what has arrived;
        // whatever follows the data is ignored. With exactly five it is the length wanted, where 0
        // means 256: 00 B0 01 00 10 asks for 16 bytes from offset 256.
        if (bytes.size() > 5)
            data = bytes.subspan(5, std::min<std::size_t>(bytes[4], bytes.size() - 5));
        if (bytes.size() == 5) expected = bytes[4] ? bytes[4] : 256;
    }
    std::size_t offset() const { return p1 << 8 | p2; }

    std::uint8_t code, p1, p2;
    std::span<const std::uint8_t> data;
    std::size_t expected = 256;  // bytes in the answer, at most
};

Bytes CardCommands::answer(std::span<const std::uint8_t> bytes) {
    // Comes before everything else, so a card that was pulled out stays dead even after reset().
    if (pulledAfter == 0) return status(gone);
    if (bytes.size() < 4) return status(unknownCommand);
    const Command command(bytes);
    switch (command.code) {
        case 0xA4:
            return select(command);
        case 0x20:
            return verify(command);
        case 0x40:
            loggedIn = false;
            return status(done);
        case 0xCA:
            return status(done, {std::begin(serial), std::end(serial)});
        case 0xE0:
            return create(command);
        case 0xE4:
            return remove(command);
        case 0xB0:
            return read(command);
        case 0xD6:
            return write(command);
        default:
            return status(unknownCommand);
    }
}

// Directories missing on the way are created, and the last id becomes a file whose old content, if
// any, is replaced. The path must not be empty, or the root itself would turn into a file. The
// selection stays as it was.
void CardCommands::put(std::initializer_list<std::uint16_t> path, Bytes data) {
    File* file = &root_;
    for (const std::uint16_t id : path) {
        File* const next = child(*file, id);
        // The children live in a std::list, so pointers to files, such as parent, directory_ and
        // file_, stay valid when siblings come or go.
        file = next ? next : &file->children.emplace_back(id, true, Bytes(), Bytes(15), file);
    }
    file->directory = false;
    file->data = std::move(data);
}

void CardCommands::reset() {
    loggedIn = false;
    selected(&root_);
}

// Looks at direct children only. The pointer holds until that file is removed.
CardCommands::File* CardCommands::child(File& directory, std::uint16_t id) {
    const auto found = std::ranges::find(directory.children, id, &File::id);
    return found == directory.children.end() ? nullptr : &*found;
}

Bytes CardCommands::select(const Command& command) {
    constexpr std::uint8_t parent = 3, fromRoot = 8, next = 2;
    // Above the root there is nothing, so going up from there stays there.
    if (command.p1 == parent) return selected(directory_->parent ? directory_->parent : &root_);
    if (command.p1 == fromRoot) {
        File* file = &root_;
        // The path has two bytes per id and leaves out the root's own. A missing step makes `file`
        // null, which ends the loop and gives notFound.
        for (std::size_t i = 0; file && i + 1 < command.data.size(); i += 2)
            file = child(*file, number(command.data.subspan(i)));
        return selected(file);
    }
    auto& files = directory_->children;
    // Selecting without an id gives the first entry, and `next` with the id of an entry gives the
    // one after it. A program lists a directory this way until it gets notFound.
    if (command.data.size() < 2) return selected(files.empty() ? nullptr : &files.front());
    const std::uint16_t id = number(command.data);
    if (command.p2 == next) {
        auto file = std::ranges::find(files, id, &File::id);
        return selected(file == files.end() || ++file == files.end() ? nullptr : &*file);
    }
    return selected(id == root_.id ? &root_ : child(*directory_, id));
}

Bytes CardCommands::selected(File* file) {
    // A failed selection leaves the former one in force.
    if (!file) return status(notFound);
    // directory_ is never null: only the root lacks a parent, and it is a directory. When a file
    // is selected, directory_ is the folder it lies in.
    directory_ = file->directory ? file : file->parent;
    file_ = file->directory ? nullptr : file;
    Bytes description;
    // With 15 bytes of security data the fields take 4 + 4 + 4 + 17 = 29 bytes, so the whole
    // answer has 2 + 29 + 2 = 33.
    addField(description, sizeTag, bytesOf(file->data.size()));
    addField(description, kindTag, {file->directory ? directoryKind : fileKind, 0});
    addField(description, idTag, bytesOf(file->id));
    addField(description, securityTag, file->security);
    Bytes answer;
    addField(answer, 0x6F, description);
    return status(done, answer);
}

Bytes CardCommands::verify(const Command& command) {
    // Without data the command only asks for the state. After three wrong PINs it answers 0x63C7:
    // seven tries left.
    if (command.data.empty()) return status(loggedIn ? done : 0x63C0 | (10 - wrongPins));
    loggedIn = std::ranges::equal(command.data, pin);
    // A wrong PIN also ends a login that existed before.
    if (!loggedIn) ++wrongPins;
    return status(loggedIn ? done : wrongPin);
}

Bytes CardCommands::create(const Command& command) {
    std::map<std::uint8_t, Bytes> fields;
    // Skips the outer tag and length, then collects fields of tag, length and value: 80 02 01 00
    // stores {01, 00}, which makes a file of 256 zero bytes.
    for (auto rest = command.data.subspan(2); rest.size() > 2; rest = rest.subspan(2 + rest[1]))
        fields[rest[0]].assign(rest.begin() + 2, rest.begin() + 2 + rest[1]);
    const std::uint16_t id = number(fields.at(idTag));
    if (child(*directory_, id)) return status(exists);
    directory_->children.push_back({id, fields.at(kindTag)[0] == directoryKind,
                                    Bytes(number(fields.at(sizeTag))), fields.at(securityTag),
                                    directory_});
    // The new file becomes the selected one, so a write can follow at once. Its description is
    // dropped, as the answer is the status alone.
    selected(&directory_->children.back());
    return status(done);
}

Bytes CardCommands::remove(const Command& command) {
    const File* file = command.data.size() < 2 ? nullptr : child(*directory_, number(command.data));
    if (!file) return status(notFound);
    if (!file->directory && !loggedIn) return status(notAllowed);
    // file_ might point to what is removed now. A directory goes together with its content.
    file_ = nullptr;
    directory_->children.remove_if([&](const File& one) { return &one == file; });
    return status(done);
}

Bytes CardCommands::read(const Command& command) const {
    if (!file_) return status(noFileSelected);
    if (!loggedIn) return status(notAllowed);
    // Both ends are cut to the file: with 300 bytes, a read of 256 from offset 256 gives 44, and
    // one behind the end gives none, still with success.
    const std::size_t begin = std::min(command.offset(), file_->data.size());
    const std::size_t end = std::min(begin + command.expected, file_->data.size());
    return status(done, {file_->data.begin() + begin, file_->data.begin() + end});
}

Bytes CardCommands::write(const Command& command) {
    if (!file_) return status(noFileSelected);
    if (!loggedIn) return status(notAllowed);
    // With 2, two writes get past this line, the third fails and later ones pass again, as the
    // counter is negative from then on. At -1 it does not reach 0 by counting down.
    if (refuseAfter-- == 0) return status(brokenMemory);
    // Files keep the size they were created with; a write that does not fit changes nothing.
    if (command.offset() + command.data.size() > file_->data.size()) return status(noRoom);
    std::ranges::copy(command.data, file_->data.begin() + command.offset());
    // Only successful writes count. The one that brings the counter to 0 is still confirmed, and
    // every command after it gets `gone`.
    if (pulledAfter > 0) --pulledAfter;
    return status(done);
}

}  // namespace testbed
