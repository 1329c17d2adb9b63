// Settings on their way out, and the dialog for all files.
#include <QDate>
#include <QFileDialog>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStorageInfo>

#include "core/log/log.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "gui/app/executor.h"
#include "gui/app/settingsexport.h"
#include "gui/app/systemtray.h"
#include "gui/shared/links.h"
#include "gui/shared/localpath.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/texts.h"
#include "platform/account.h"

void QmlExecutor::exportSettings(ExportType type) {
    if (type < All || type > OnlyCertificates) {
        kvr::log::debug("Incorrect export type");
        return;
    }
    QStringList warning(tr("Attention!"));
    if (type == OnlyProfiles || type == OnlyResources)
        warning << tr("User certificates will not be saved in configuration file.");
    else
        warning << tr("Key сontainers will not be saved in configuration file.")
                << tr("You should export keys to removable media later.");
    if (type == OnlyProfiles)
        warning << tr("You should add user certificates to your imported profiles manually.");
    warning << tr("Continue?");
    if (executor_->askYesNo(warning.join(' ').toStdString(), false) != 1) {
        kvr::log::debug("Process of exporting configuration was cancelled");
        return;
    }

    const char* const suffixes[] = {"all", "prof", "res", "cert"};
    // The dialog adds no suffix to a name with a dot, which logins and months may have.
    const QString name = username() + "+" + QDate::currentDate().toString(Qt::TextDate) + "_" +
                         suffixes[type] + ".json";
    QString path = openFileDialog({"*.json"}, AnyFile, {}, name);
    if (path.isEmpty()) {
        kvr::log::debug("Cannot export settings: Filename is empty");
        return;
    }
    // A typed date has dots, too, and the import lists only *.json. Nobody was asked whether to
    // replace another file.
    const QString listed = path + ".json";
    if (!path.endsWith(".json", Qt::CaseInsensitive) && !QFileInfo::exists(path) &&
        !QFileInfo::exists(listed))
        path = listed;
    if (!exportSettingsImpl(path, type)) return;

    QStringList question(tr("Settings export completed successfully."));
    if (type == All || type == OnlyCertificates)
        question << tr(
            "You should have keys to exported user certificated in removable media for "
            "completing the import process.");
    question << tr("Would you like to open folder containing configuration file?");
    if (executor_->askYesNo(question.join('\n').toStdString(), false) == 1)
        links::openFolder(QFileInfo(path).path());
}

bool QmlExecutor::exportSettingsImpl(const QString& path, ExportType type) {
    const std::string user = executor_->username, file = path.toStdString();
    const auto write = [&] {
        try {
            std::optional<safefile::Owner> owner;
            if (const platform::Account account(user); account)
                owner = {account->pw_uid, account->pw_gid};
            else
                kvr::log::error("Failed to setup config file owner and access mode bits");
            // What a file of another program holds may be no UTF-8.
            const std::string text =
                collectSettings(user, type)
                    .dump(4, ' ', false, nlohmann::json::error_handler_t::replace);
            safefile::replaceFile(file, text, 0600, owner);
            kvr::log::debug("Config exported to file \"%s\"") % file;
            return 0;
        } catch (const std::exception& error) {
            kvr::log::error("Cannot export settings: %s") % error.what();
            return -1;
        }
    };
    const bool written = executor_->run(write) == 0;
    if (written)
        SystemTray::instance()->showMessage(tr("Settings export"),
                                            tr("Settings export completed successfully."),
                                            SystemTray::Information);
    else
        SystemTray::instance()->showMessage(
            tr("Error"), tr("Failed to save exported configuration to file"), SystemTray::Warning);
    return written;
}

QString QmlExecutor::openFileDialog(const QStringList& filters, FileMode mode,
                                    const QString& folder, const QString& name) {
    const QString home = qt(Personals::HomeDir(executor_->username));
    QList<QUrl> places = {QUrl::fromLocalFile(home)};
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes())
        if (!volume.rootPath().contains("snap") && volume.fileSystemType() != "tmpfs")
            places << QUrl::fromLocalFile(volume.rootPath());

    QString chosen;
    executor_->questions().run([&] {
        QFileDialog dialog(nullptr, {}, folder.isEmpty() ? home : localPath(folder));
        dialog.setOption(
            QFileDialog::DontUseNativeDialog);  // it has neither places nor our colours
        dialog.setNameFilters(filters);
        dialog.setSidebarUrls(places);
        dialog.setOption(QFileDialog::ShowDirsOnly, mode == DirectoryOnly);
        dialog.setFileMode(mode == DirectoryOnly ? QFileDialog::Directory
                                                 : static_cast<QFileDialog::FileMode>(mode));
        if (mode == AnyFile) {
            dialog.setAcceptMode(QFileDialog::AcceptSave);
            // Otherwise the dialog to open the file would not show it.
            const QRegularExpression suffix("\\*\\.(\\w+)");
            dialog.setDefaultSuffix(suffix.match(filters.value(0)).captured(1));
            if (!name.isEmpty()) dialog.selectFile(name);
        }
        // Large letters make it higher than a small screen, and its buttons would lie below.
        dialog.resize(dialog.sizeHint().boundedTo(MyDevice::instance()->roomForWindows()));
        if (dialog.exec() == QDialog::Accepted) chosen = dialog.selectedFiles().value(0);
    });
    return chosen;
}
