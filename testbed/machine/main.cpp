/*
 * Moves the process to its own machine, then sets up the user, the optional tokens and card, the
 * gateways with the service, and the profiles. A child then gives up root and becomes the command,
 * while the parent keeps root and waits. The move has to come first, since it replaces the folders
 * that the later steps fill. When the command ends, main returns its status and the destructors
 * take down the office, the card and the tokens, in that order.
 */
#include <grp.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "testbed/gateway/program.h"
#include "testbed/machine/card.h"
#include "testbed/machine/machine.h"
#include "testbed/machine/office.h"
#include "testbed/machine/tokens.h"

namespace {

constexpr const char* help =
    R"(machine [OPTION...] [-- COMMAND [ARGUMENT...]]

Runs a command, or a shell, on a machine of its own: it has the software of this one, but an empty
network and empty folders for everything that changes. Both gateways and the service run there, and
the user's new home holds a profile for each way to connect. All of them lead to 10.8.0.1, which
answers pings. Nothing is left behind. Needs root; the command does not get it.

  --user NAME     whose command it is (ivan)
  --tokens        with a PKCS#11 token (PIN 1234) and a Rutoken (12345678) plugged in
  --keep PATH     a file or folder of /tmp, /home or /root that the command needs, such as
                  /tmp/.X11-unix; may be repeated
  --fake          the service only plays connections, as `kvrd --help` tells
)";

/// The one behind sudo, so that what is kept from his session opens.
uid_t userId() {
    // Without sudo the id is 1000. Text that is no number makes std::stoul throw, which main
    // reports.
    const char* const id = std::getenv("SUDO_UID");
    return id ? static_cast<uid_t>(std::stoul(id)) : 1000;
}

int runAs(const std::string& user, uid_t id, std::vector<std::string> command) {
    const pid_t child = fork();
    if (child == 0) {
        const std::string home = "/home/" + user;
        for (const auto& [name, value] :
             {std::pair{"HOME", home}, {"USER", user}, {"LOGNAME", user}})
            setenv(name, value.c_str(), 1);
        // Whoever is behind sudo has no account here.
        for (const char* name : {"SUDO_USER", "PKEXEC_UID", "USERHELPER_UID"}) unsetenv(name);
        // Groups go first, because setuid gives up the right to change them. Any failure ends the
        // child here, before the command could run as root.
        if (setgroups(0, nullptr) || setgid(id) || setuid(id) || chdir(home.c_str())) _exit(126);
        // This has to follow setuid, as Linux clears the setting when the credentials change.
        prctl(PR_SET_PDEATHSIG, SIGTERM);  // a closed terminal ends only this machine's program
        std::vector<char*> line;
        for (auto& argument : command) line.push_back(argument.data());
        line.push_back(nullptr);
        // It returns only on failure, so the lines below run only when nothing was started.
        execvp(line[0], line.data());
        std::perror(line[0]);
        _exit(127);
    }
    // Set after the fork, since an ignored signal would stay ignored in the command.
    std::signal(SIGINT, SIG_IGN);  // is the command's
    int status = 0;
    waitpid(child, &status, 0);
    // A command that SIGTERM (15) ended gives 128 + 15 = 143, as in a shell.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace

int main(int argc, char** argv) try {
    std::string user = "ivan";
    std::vector<std::string> command{"/bin/sh"};
    std::vector<std::filesystem::path> kept;
    bool pluggedIn = false;
    std::vector<std::string> service;
    testbed::CommandLine line(argc, argv);
    line.read(help, {{"--user", [&] { user = line.value(); }},
                     {"--tokens", [&] { pluggedIn = true; }},
                     {"--keep", [&] { kept.push_back(line.value()); }},
                     {"--fake", [&] { service.push_back("--fake"); }},
                     {"--", [&] { command = line.rest(); }}});
    testbed::enterOwnMachine(kept);
    testbed::addUser(user, userId());
    // Declared outside the condition and before the office, so that they outlive the gateways and
    // the service.
    std::optional<testbed::Tokens> tokens;
    std::optional<testbed::Card> card;
    if (pluggedIn) {
        // add() comes before share(), which watches only the token folders that exist when it is
        // called.
        tokens.emplace().add("1234");
        tokens->share();
        card.emplace();
    }
    const testbed::Office office(service);
    office.storeProfiles(user);
    return runAs(user, userId(), command);
} catch (const std::exception& error) {
    std::fprintf(stderr, "machine: %s\n", error.what());
    return 1;
}
