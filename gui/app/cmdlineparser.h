// The program's own switches, and its new start with the rights of an administrator.
#pragma once

#include <QString>

class CmdLineParser {
public:
    /// Bits, each for the argument of that name but for the second.
    enum Flag : unsigned int {
        NoSudo = 1,      // do not ask for more rights
        Privileged = 2,  // set by callers that have them
        Params = 4,      // these two are handed on to the new start
        Journal = 8,
    };

    /// Of this process. Dashes before an argument do not count.
    static unsigned int parseGuiParams();
    /// 1: may go on, 0: may go on with what needs no rights, -1: must not.
    static int checkPermissions(unsigned int flags);
    /// Starts the program anew with more rights and waits for its end. True: this process is to go
    /// on, because it has the rights or the user does without.
    static bool escalatePrivileges(unsigned int flags);

    /// These two answer a path, or nothing.
    static QString suCommand();
    static QString findExecutable(const QString& name);
};
