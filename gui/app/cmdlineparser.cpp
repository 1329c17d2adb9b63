#include "gui/app/cmdlineparser.h"

#include <unistd.h>

#include <QAbstractButton>
#include <QCoreApplication>
#include <QFileInfo>
#include <QMessageBox>
#include <QProcess>
#include <QRegularExpression>

namespace {

/// The older versions are numbered 0.96, 0.105 and so on, the newer ones 121, 122.
bool isRecent(const QString& pkexec) {
    if (!QFileInfo(pkexec).isExecutable()) return false;
    QProcess process;
    process.start(pkexec, {"--version"});
    if (!process.waitForFinished(30000)) return false;
    const QString output = process.readAllStandardOutput();
    return QRegularExpression(R"(pkexec version (?:0\.)?(\d+))")
               .match(output)
               .captured(1)
               .toInt() >= 105;
}

/// For the shell that a front end of su runs.
QString quoted(QString argument) {
    if (!argument.contains(QRegularExpression("[^\\w/.,:+@%=-]"))) return argument;
    return "'" + argument.replace("'", R"('\'')") + "'";
}

bool askToGoOn(bool helperFound) {
    QString text = QObject::tr("Run without administrative privileges?");
    if (!helperFound)
        text = QObject::tr("Privileges escalating module not found") + ". " +
               QObject::tr(
                   "Install one of supported modules (kdesu, gksu, beesu) to enable "
                   "superuser mode") +
               ".\n\n" + text;
    QMessageBox question(QMessageBox::Warning, QObject::tr("No administrative privileges"), text,
                         QMessageBox::Yes | QMessageBox::No);
    question.button(QMessageBox::Yes)->setText(QObject::tr("Yes"));
    question.button(QMessageBox::No)->setText(QObject::tr("No"));
    question.setDefaultButton(QMessageBox::No);
    return question.exec() == QMessageBox::Yes;
}

}  // namespace

unsigned int CmdLineParser::parseGuiParams() {
    unsigned int flags = 0;
    for (QString argument : QCoreApplication::arguments()) {
        while (argument.startsWith('-')) argument.remove(0, 1);
        if (argument == "nosudo") flags |= NoSudo;
        if (argument == "params") flags |= Params;
        if (argument == "journal") flags |= Journal;
    }
    return flags;
}

int CmdLineParser::checkPermissions(unsigned int flags) {
    if ((flags & ~Privileged) == NoSudo) return 0;
    if (flags & Privileged && flags & (Params | Journal)) return 0;
    return !(flags & NoSudo) || geteuid() == 0 ? 1 : -1;
}

QString CmdLineParser::findExecutable(const QString& name) {
    for (const char* folder : {"/usr/bin/", "/usr/sbin/", "/bin/", "/sbin/"})
        if (QFileInfo::exists(folder + name)) return folder + name;
    return {};
}

QString CmdLineParser::suCommand() {
    for (const char* name : {"kdesu", "kdesudo", "gksudo", "gksu", "beesu", "fly-su"})
        if (const QString path = findExecutable(name); QFileInfo(path).isExecutable()) return path;
    return {};
}

bool CmdLineParser::escalatePrivileges(unsigned int flags) {
    if (geteuid() == 0) return true;
    const QString pkexec = findExecutable("pkexec");
    const bool usesPkexec = isRecent(pkexec);
    const QString helper = usesPkexec ? pkexec : suCommand();

    if (!(flags & NoSudo) && !helper.isEmpty()) {
        QStringList command(QCoreApplication::applicationFilePath());
        if (flags & Params) command << "params";
        if (flags & Journal) command << "journal";
        command << "nosudo";
        if (!usesPkexec) {
            for (QString& item : command) item = quoted(item);
            command = QStringList(command.join(' '));
        }
        if (QProcess::execute(helper, command) == 0) return false;
    }
    return askToGoOn(!helper.isEmpty());
}
