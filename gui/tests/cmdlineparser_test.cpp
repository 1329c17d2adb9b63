// The new start with more rights, through helpers that write down how they were called.
#include "gui/app/cmdlineparser.h"

#include <gmock/gmock.h>
#include <sys/mount.h>
#include <unistd.h>

#include <QAbstractButton>
#include <QMessageBox>
#include <filesystem>
#include <fstream>

#include "core/tests/ownmachine.h"
#include "gui/tests/application.h"

namespace {

constexpr unsigned int nosudo = 1, params = 4, journal = 8;

class CmdLineParserTest : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        constexpr auto overwrite = std::filesystem::copy_options::overwrite_existing;
        // Desktops have such helpers. Here is nothing but a shell.
        std::filesystem::copy("/usr/bin/sh", "/tmp/sh", overwrite);
        ASSERT_EQ(mount("tmpfs", "/usr/bin", "tmpfs", 0, "mode=755"), 0);
        std::filesystem::copy("/tmp/sh", "/usr/bin/sh");
        startApplication();
    }
    void TearDown() override {
        EXPECT_EQ(seteuid(0), 0);
        umount("/usr/bin");
    }

    static void install(const std::string& helper, const std::string& version, int status = 0) {
        const std::string path = "/usr/bin/" + helper;
        std::ofstream(path) << "#!/bin/sh\nif [ \"$1\" = --version ]; then echo " << version
                            << "; exit; fi\nprintf '%s|' \"$@\" > /tmp/call\nexit " << status
                            << "\n";
        std::filesystem::permissions(path, std::filesystem::perms(0755));
    }
    /// How the program was started anew, and what the user was asked.
    static std::string escalate(unsigned int flags) {
        QString asked;
        QTimer answer;
        QObject::connect(&answer, &QTimer::timeout, [&] {
            auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            if (!box) return;
            asked = box->text().section('\n', 0, 0);
            box->button(QMessageBox::Yes)->click();
        });
        answer.start(1);
        std::filesystem::remove("/tmp/call");
        const QString own = QCoreApplication::applicationFilePath();  // only root can tell
        const QString quoted = "'" + own + "'";                       // where it has blanks
        EXPECT_EQ(seteuid(ivan), 0);
        const bool goesOn = CmdLineParser::escalatePrivileges(flags);
        EXPECT_EQ(seteuid(0), 0);
        EXPECT_EQ(goesOn, !asked.isEmpty());

        std::string call;
        std::getline(std::ifstream("/tmp/call"), call);
        return (QString::fromStdString(call).replace(quoted, "kvrg").replace(own, "kvrg") + asked)
            .toStdString();
    }
};

TEST_F(CmdLineParserTest, AsksForRightsWhereSomebodyCanGrantThem) {
    EXPECT_TRUE(CmdLineParser::escalatePrivileges(0)) << "root needs nobody";
    EXPECT_EQ(escalate(params).substr(0, 38), "Privileges escalating module not found");
    install("gksu", "");
    EXPECT_EQ(escalate(params), "kvrg params nosudo|");
    for (const char* version : {"'pkexec version 0.96'", "'pkexec version 0.'", "pkexec"}) {
        install("pkexec", version);
        EXPECT_EQ(escalate(0), "kvrg nosudo|") << version;
    }
    for (const char* version : {"'pkexec version 0.105'", "'pkexec version 122'"}) {
        install("pkexec", version);
        EXPECT_EQ(escalate(params | journal), "kvrg|params|journal|nosudo|") << version;
    }
    const std::string question = "Run without administrative privileges?";
    EXPECT_EQ(escalate(nosudo), question);
    install("pkexec", "'pkexec version 122'", 126);
    EXPECT_EQ(escalate(0), "kvrg|nosudo|" + question) << "the user has given no password";
}

TEST_F(CmdLineParserTest, WithoutRightsSomeThingsMustNotBeDone) {
    constexpr unsigned int privileged = 2;
    EXPECT_EQ(CmdLineParser::checkPermissions(nosudo | params), 1) << "root may";
    ASSERT_EQ(seteuid(ivan), 0);
    const std::pair<unsigned int, int> cases[] = {
        {nosudo, 0}, {nosudo | privileged, 0}, {privileged | params, 0},
        {params, 1}, {nosudo | params, -1},    {nosudo | journal, -1},
    };
    for (const auto& [flags, result] : cases)
        EXPECT_EQ(CmdLineParser::checkPermissions(flags), result) << flags;
}

}  // namespace
