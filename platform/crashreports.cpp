#include "platform/crashreports.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

namespace platform {

std::optional<std::string> crashReports() {
    const std::string command =
        "coredumpctl info --no-pager COREDUMP_UID=" + std::to_string(getuid()) + " 2>/dev/null";
    std::FILE* output = popen(command.c_str(), "re");
    if (!output) return {};
    std::string reports;
    char* line = nullptr;
    std::size_t room = 0;
    for (ssize_t size; (size = getline(&line, &room, output)) > 0;) {
        const std::string_view text(line, static_cast<std::size_t>(size));
        if (text.find("Command Line: ") == text.npos) reports += text;
    }
    std::free(line);
    constexpr int missing = 127;  // the shell found no such program
    const int status = pclose(output);
    if (!WIFEXITED(status) || WEXITSTATUS(status) == missing) return {};
    return reports;
}

}  // namespace platform
