#include "gui/app/autostart.h"

#include <QCoreApplication>

#include "core/log/log.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "platform/account.h"

namespace {

constexpr auto off = "Hidden=true\n";

std::string folder(const std::string& user) {
    return Personals::HomeDir(user) + "/.config";
}

/// A path as entries hold it: quoted for the command line, and that once more as a text.
std::string quoted(const std::string& path) {
    std::string text;
    for (const char c : path) {
        if (c == '\\')
            text += "\\\\\\\\";
        else if (c == '"' || c == '`' || c == '$')
            text += std::string("\\\\") + c;
        else
            text += c == '%' ? "%%" : std::string(1, c);
    }
    return '"' + text + '"';
}

std::string program() {
    return quoted(QCoreApplication::applicationFilePath().toStdString());
}

}  // namespace

std::string autostart::entry(const std::string& user) {
    return folder(user) + "/autostart/ru.trelwick.kavrelvelt.desktop";
}

bool autostart::isEnabled(const std::string& user) {
    const std::string path = entry(user);
    try {
        const std::string text = safefile::readFile(path, safefile::treeOwner(path));
        // Where the program was before an update, there may be none.
        return text.find(off) == text.npos && text.find(program()) != text.npos;
    } catch (const std::exception&) {
        kvr::log::info("Cannot open application autostart file for reading");
        return false;
    }
}

bool autostart::setEnabled(const std::string& user, bool enabled) {
    const std::string text =
        "[Desktop Entry]\n"
        "Type=Application\n"
        "Name=Kavrel Velt Client\n"
        "Icon=kvrg\n"
        "Exec=" +
        program() + " " + argument + "\n" + (enabled ? "" : off);
    try {
        std::optional<safefile::Owner> owner;
        if (const platform::Account account(user); account)
            owner = {account->pw_uid, account->pw_gid};
        safefile::ensureDir(folder(user), 0700, owner);
        safefile::ensureDir(folder(user) + "/autostart", 0700, owner);
        safefile::replaceFile(entry(user), text, 0644, owner);
        kvr::log::info("Application autostart %s") % (enabled ? "enabled" : "disabled");
        return true;
    } catch (const std::exception& error) {
        kvr::log::error("Cannot write the application autostart file: %s") % error.what();
        return false;
    }
}
