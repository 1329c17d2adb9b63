// A Rutoken in a reader, made of software, on a machine of one's own (testbed/machine/machine.h).
#pragma once

#include <optional>
#include <thread>

#include "testbed/machine/cardcommands.h"
#include "testbed/program.h"

namespace testbed {

class Card {
public:
    Card();
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;
    ~Card();

    static constexpr const char* serial = "00:1A:2B:3C";
    static constexpr std::string_view pin = CardCommands::pin;

    /// What programs ask for cards.
    const Process& daemon() const { return *daemon_; }

    CardCommands commands;

private:
    void serve();
    std::optional<CardCommands::Bytes> receive() const;
    void send(const CardCommands::Bytes& message) const;

    std::optional<Process> daemon_;
    int reader_ = -1;
    std::atomic<bool> powered_ = false;
    std::thread thread_;
};

}  // namespace testbed
