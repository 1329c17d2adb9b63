// The testbed's programs for tests.
#pragma once

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "testbed/certificates/openssl.h"

namespace testbed {

/// One of them at work. It runs until the object goes, or the thread that made it.
class Process {
public:
    /// The folder's name, or the path of a program of the system, and what its `--help` tells.
    Process(const std::string& name, std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), std::filesystem::path(TESTBED_PROGRAMS) / name);
        std::vector<char*> line;
        for (auto& argument : arguments) line.push_back(argument.data());
        line.push_back(nullptr);

        const int output = open(output_.c_str(), O_CREAT | O_WRONLY, 0600);
        process_ = fork();
        if (process_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);  // should the test crash
            dup2(output, STDOUT_FILENO);
            dup2(output, STDERR_FILENO);
            closefrom(STDERR_FILENO + 1);  // the test's connections must end when it closes them
            execv(line[0], line.data());
            _exit(127);
        }
        close(output);
    }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;
    ~Process() { stop(); }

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
};

/// A gateway or a proxy on a free port of 127.0.0.1.
class Program : public Process {
public:
    Program(const std::string& name, std::vector<std::string> arguments)
        : Process(name, std::move(arguments)),
          port_(static_cast<std::uint16_t>(std::stoi(waitFor("listening on port ")))) {}

    std::uint16_t port() const { return port_; }

private:
    const std::uint16_t port_;
};

}  // namespace testbed
