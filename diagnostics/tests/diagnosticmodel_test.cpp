// The archive for the makers, from the dialog for its file to the last byte.
#include "diagnostics/diagnosticmodel.h"

#include <gmock/gmock.h>

#include <QFileDialog>
#include <QSignalSpy>
#include <fstream>

#include "core/config/config.h"
#include "core/settings/proxysettings.h"
#include "core/tests/ownmachine.h"
#include "core/users/personals.h"
#include "gui/tests/application.h"
#include "testbed/certificates/openssl.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// Holds what both tests need: an application that can show widgets, and a way to answer a modal
// file dialog that blocks the code which opened it.
class DiagnosticsTest : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        // A skip in the base's SetUp() ends only that function, so it has to be asked for here
        // before anything is started.
        if (!IsSkipped()) startApplication();
    }
    /// Chooses the file in the dialog that comes; an empty path closes it.
    static void choose(const QString& path) {
        // Call this before saveAuditData(): the timer fires once the dialog's own event loop runs,
        // while the caller is still blocked. `path` is copied because choose() has returned by
        // then.
        QTimer::singleShot(0, [path] {
            auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            if (path.isEmpty()) return dialog->reject();
            // Without this, choosing an existing file would bring up a question that nobody
            // answers.
            dialog->setOption(QFileDialog::DontConfirmOverwrite);
            dialog->selectFile(path);
            // QFileDialog's accept() is protected, but QDialog's is public and virtual, so the
            // cast reaches the same override.
            static_cast<QDialog*>(dialog)->accept();
        });
    }
};

TEST_F(DiagnosticsTest, HoldNoPassword) {
    _Account profile("office");
    profile.userConfig.authType = 1;
    profile.userConfig.login = "ivan@office";
    profile.userConfig.password.assign(KvrSecContainer(std::string_view("UserSecret1")));
    profile.presentMask = _Account::AuthType | _Account::UserLogin | _Account::UserPassword;
    Config store(Personals().CfgPath());
    ASSERT_EQ(store.AddAccount(profile), 0);
    ProxySettingsData withPassword;
    withPassword.auth_password = "ProxySecret1";
    ProxySettings proxy;
    proxy.setData(withPassword);
    ASSERT_TRUE(proxy.saveConfig());
    // Returns what stands between `begin` and the next `<` or quote, which suits XML and JSON
    // alike: `<USER_PASSWORD>abc</USER_PASSWORD>` gives `abc`.
    const auto stored = [](const std::string& path, const std::string& begin) {
        std::string text = (std::ostringstream() << std::ifstream(path).rdbuf()).str();
        text.erase(0, text.find(begin) + begin.size());
        return text.substr(0, text.find_first_of("<\""));
    };
    // The passwords are looked for both as typed and as the two files store them.
    const std::string secrets[] = {"UserSecret1", "ProxySecret1",
                                   stored(Personals().CfgPath(), "<USER_PASSWORD>"),
                                   stored(proxy.getPath(), "\"auth_password\": \"")};

    DiagnosticModel model;
    QSignalSpy started(&model, &DiagnosticModel::startArchiveCreation);
    QSignalSpy ended(&model, &DiagnosticModel::createArchiveResult);
    choose("");
    EXPECT_FALSE(model.saveAuditData(false));
    EXPECT_EQ(started.count(), 0);
    EXPECT_EQ(model.archive(), "");
    choose("/tmp/all.zip");
    EXPECT_TRUE(model.saveAuditData(true));
    EXPECT_EQ(ended.takeFirst(), QVariantList{true});
    EXPECT_EQ(model.archive(), "/tmp/all.zip");

    EXPECT_THAT(testbed::run("unzip -t /tmp/all.zip"), HasSubstr("No errors detected"));
    const std::string content = testbed::run("unzip -p /tmp/all.zip");
    // The login proves that the configuration was packed; without it, finding no password would
    // mean nothing.
    EXPECT_THAT(content, HasSubstr("ivan@office"));
    for (const std::string& secret : secrets) {
        // Guards against a stored value that was not found or is too short to search for.
        EXPECT_GT(secret.size(), 5u);
        EXPECT_THAT(content, Not(HasSubstr(secret)));
    }
}

TEST_F(DiagnosticsTest, AreNotWrittenOnceTheUserHasEnough) {
    std::ofstream("/tmp/older.zip") << "an older file";
    std::filesystem::create_directories("/var/log");
    // Random bytes hardly compress, so packing 50 MiB should outlast the 10 ms until the stop.
    testbed::run("head -c 50M /dev/urandom > /var/log/kvr.log");
    DiagnosticModel model;
    QSignalSpy ended(&model, &DiagnosticModel::createArchiveResult);
    const auto cancel = QObject::connect(&model, &DiagnosticModel::startArchiveCreation, [&] {
        QTimer::singleShot(10, &model, &DiagnosticModel::stopSavingAuditData);
    });
    choose("/tmp/older.zip");
    EXPECT_TRUE(model.saveAuditData(false));
    EXPECT_EQ(ended.takeFirst(), QVariantList{false});
    // The old text has no newline, so the listed name follows it directly. A second file with
    // `older` in its name would show here, too.
    EXPECT_EQ(testbed::run("cat /tmp/older.zip; ls /tmp | grep older"), "an older fileolder.zip\n");

    QObject::disconnect(cancel);
    std::filesystem::remove("/var/log/kvr.log");
    // A directory that does not exist: the call still returns true, and only the signal tells of
    // the failure.
    choose("/nowhere/all.zip");
    EXPECT_TRUE(model.saveAuditData(false));
    EXPECT_EQ(ended.takeFirst(), QVariantList{false});
    // After a stop and a failure the same model must still be able to write.
    choose("/tmp/older.zip");
    EXPECT_TRUE(model.saveAuditData(false));
    EXPECT_EQ(ended.takeFirst(), QVariantList{true});
}

}  // namespace
