#include "platform/account.h"

#include <fcntl.h>
#include <grp.h>
#include <security/pam_appl.h>
#include <spawn.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

namespace platform {
namespace {

/// Asks one of the databases, with as much room for the texts as the answer takes.
template <typename Entry, typename Key>
Entry* find(int (*ask)(Key, Entry*, char*, std::size_t, Entry**), Key key, Entry& entry,
            std::vector<char>& texts) {
    Entry* found = nullptr;
    texts.resize(1024);
    while (ask(key, &entry, texts.data(), texts.size(), &found) == ERANGE)
        texts.resize(texts.size() * 2);
    return found;
}

/// Gives PAM the password as often as it asks. PAM wipes and frees the answers.
int answer(int count, const pam_message** questions, pam_response** answers, void* password) {
    auto* out = static_cast<pam_response*>(std::calloc(count, sizeof(pam_response)));
    if (!out) return PAM_BUF_ERR;
    for (int i = 0; i < count; ++i) {
        if (questions[i]->msg_style == PAM_PROMPT_ECHO_OFF)
            out[i].resp = strdup(static_cast<const char*>(password));
    }
    *answers = out;
    return PAM_SUCCESS;
}

bool askPam(const char* user, const char* password) {
    const pam_conv conversation{answer, const_cast<char*>(password)};
    pam_handle_t* pam = nullptr;
    int result = pam_start("kvr", user, &conversation, &pam);
    if (result != PAM_SUCCESS) return false;
    result = pam_authenticate(pam, PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK);
    if (result == PAM_SUCCESS) result = pam_acct_mgmt(pam, PAM_SILENT);
    pam_end(pam, result);
    return result == PAM_SUCCESS;
}

/// Becomes the user for a moment, which takes the password.
bool askSu(const char* user, const std::string& password) {
    int pipe[2];
    if (pipe2(pipe, O_CLOEXEC)) return false;
    const iovec input[] = {{const_cast<char*>(password.data()), password.size()},
                           {const_cast<char*>("\n"), 1}};
    const bool written = writev(pipe[1], input, 2) == static_cast<ssize_t>(password.size() + 1);
    close(pipe[1]);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, pipe[0], STDIN_FILENO);
    for (int output : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
    const char* const command[] = {"su", "-c", "true", "--", user, nullptr};
    char* environment[] = {nullptr};
    pid_t child;
    const bool started = written && posix_spawn(&child, "/bin/su", &files, nullptr,
                                                const_cast<char**>(command), environment) == 0;
    posix_spawn_file_actions_destroy(&files);
    close(pipe[0]);

    int status = -1;
    while (started && waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    return started && status == 0;
}

}  // namespace

Account::Account(const std::string& name)
    : found_(find(getpwnam_r, name.c_str(), entry_, texts_)) {}

Account::Account(uid_t id) : found_(find(getpwuid_r, id, entry_, texts_)) {}

std::vector<gid_t> groupsOf(const Account& account) {
    std::vector<gid_t> groups(32);
    int count = static_cast<int>(groups.size());
    while (getgrouplist(account->pw_name, account->pw_gid, groups.data(), &count) < 0)
        groups.resize(static_cast<std::size_t>(count));
    groups.resize(static_cast<std::size_t>(count));
    return groups;
}

bool checkPassword(const std::string& user, const std::string& password) {
    // What su reads ends with the line, and nobody's password is that long.
    if (password.size() >= PAM_MAX_RESP_SIZE ||
        password.find_first_of({"\n\0", 2}) != password.npos)
        return false;
    const Account account(user);
    if (!account) return false;
    // Only root may ask PAM for somebody else's.
    return geteuid() == 0 || getuid() == account->pw_uid
               ? askPam(account->pw_name, password.c_str())
               : askSu(account->pw_name, password);
}

bool isAdministrator(const std::string& user) {
    const Account account(user);
    if (!account) return false;
    if (account->pw_uid == 0) return true;

    const auto groups = groupsOf(account);
    return std::ranges::any_of(std::initializer_list{"admin", "sudo", "wheel"}, [&](auto name) {
        group entry;
        std::vector<char> texts;
        const group* found = find(getgrnam_r, name, entry, texts);
        return found && std::ranges::count(groups, found->gr_gid) > 0;
    });
}

}  // namespace platform
