// The testbed's programs for tests.
#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "testbed/certificates/openssl.h"

namespace testbed {

/// A gateway or a proxy on a free port of 127.0.0.1, which runs until the object goes.
class Program {
public:
    /// The folder's name and what its `--help` tells.
    Program(const std::string& name, std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), TESTBED_PROGRAMS "/" + name);
        std::vector<char*> line;
        for (auto& argument : arguments) line.push_back(argument.data());
        line.push_back(nullptr);

        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_addopen(&files, 1, output_.c_str(), O_CREAT | O_WRONLY, 0600);
        posix_spawn_file_actions_adddup2(&files, 1, 2);
        const int error = posix_spawn(&process_, line[0], &files, nullptr, line.data(), environ);
        posix_spawn_file_actions_destroy(&files);
        if (error != 0) throw std::runtime_error(arguments[0] + " doesn't start");
        try {
            port_ = static_cast<std::uint16_t>(std::stoi(waitFor("listening on port ")));
        } catch (...) {
            stop();
            throw;
        }
    }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;
    ~Program() { stop(); }

    std::uint16_t port() const { return port_; }
    pid_t process() const { return process_; }

    /// What it has printed so far.
    std::string output() const {
        const auto bytes = read(output_);
        return {bytes.begin(), bytes.end()};
    }

    /// Waits until it has printed a text. Answers the rest of that line.
    std::string waitFor(const std::string& text) const {
        for (int tries = 0; tries < 1000; ++tries) {
            const std::string all = output();
            const auto found = all.find(text), end = all.find('\n', found);
            if (found != all.npos && end != all.npos)
                return all.substr(found + text.size(), end - found - text.size());
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        throw std::runtime_error("no \"" + text + "\" in:\n" + output());
    }

    /// Ends it. Answers 0 when all went well.
    int stop() {
        if (process_ == 0) return status_;
        kill(process_, SIGTERM);
        waitpid(process_, &status_, 0);
        process_ = 0;
        return status_;
    }

private:
    const TemporaryFolder folder_;
    const std::string output_ = folder_.path() / "output";
    pid_t process_ = 0;
    int status_ = 0;
    std::uint16_t port_ = 0;
};

}  // namespace testbed
