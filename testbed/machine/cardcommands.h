// What a Rutoken answers: a file system behind the commands of ISO 7816-4, as OpenSC uses them.
#pragma once

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <list>
#include <span>
#include <string_view>
#include <vector>

namespace testbed {

class CardCommands {
public:
    using Bytes = std::vector<std::uint8_t>;

    static constexpr std::string_view pin = "12345678";
    static constexpr std::uint8_t serial[] = {0x00, 0x1A, 0x2B, 0x3C};

    CardCommands() = default;
    CardCommands(const CardCommands&) = delete;

    /// The answer to one command, with its status in the last two bytes.
    Bytes answer(std::span<const std::uint8_t> command);
    /// Power was off.
    void reset();

    /// Puts a file on the card, and the directories on its path.
    void put(std::initializer_list<std::uint16_t> path, Bytes data);

    std::atomic<int> wrongPins = 0;
    /// For everybody, whoever gives the PIN or logs out.
    std::atomic<bool> loggedIn = false;
    /// Refuses one write, after that many others.
    std::atomic<int> refuseAfter = -1;
    /// Writes until it is pulled out and refuses everything; -1: it is not.
    std::atomic<int> pulledAfter = -1;

private:
    struct File {
        std::uint16_t id;
        bool directory;
        Bytes data;
        Bytes security;  // as its creator put it
        File* parent;
        std::list<File> children{};
    };
    struct Command;

    Bytes select(const Command& command);
    Bytes selected(File* file);
    Bytes create(const Command& command);
    Bytes remove(const Command& command);
    Bytes verify(const Command& command);
    Bytes read(const Command& command) const;
    Bytes write(const Command& command);

    static File* child(File& directory, std::uint16_t id);

    File root_{0x3F00, true, {}, Bytes(15), nullptr};
    File* directory_ = &root_;
    File* file_ = nullptr;  // in it, when one is selected
};

}  // namespace testbed
