#include "diagnostics/diagnosticmodel.h"

#include <QDebug>
#include <QFileDialog>
#include <QStandardPaths>
#include <atomic>
#include <stdexcept>
#include <string>

#include "core/diagnostics.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/texts.h"
#include "gui/shared/theme.h"

using kvr::diagnostics::Archive;

namespace {

std::atomic<bool> canceled = false;

void progressCallback(double) {
    if (canceled) throw std::runtime_error("Canceled by user");
}

bool createArchive(const std::string& path, bool includeDumps) {
    Archive archive(path);
    // An archive that is left alone saves itself.
    const auto fail = [&](const char* what) {
        qDebug().noquote() << what << qt(archive.getLastError());
        archive.discard();
        return false;
    };
    if (archive.hasErrors()) return fail("Failed to create the archive:");
    try {
        gather(archive, includeDumps);
        if (archive.withProgressCallback(progressCallback).save()) return true;
    } catch (const std::exception& error) {
        archive.putError(error.what());
    }
    return fail("Failed to save the archive:");
}

}  // namespace

DiagnosticModel::DiagnosticModel() : colorTheme_(storedColorTheme()) {}

bool DiagnosticModel::hasRootAccess() const {
    return Personals::IsRoot();
}

QString DiagnosticModel::appVersion() const {
    return qt(kvr::messages::version());
}

bool DiagnosticModel::saveAuditData(bool includeDumps) {
    if (saving_) return false;
    QFileDialog dialog(nullptr, {},
                       QStandardPaths::standardLocations(QStandardPaths::HomeLocation).value(0),
                       tr("ZIP-files") + " (*.zip)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.selectFile("KavrelVeltClient.zip");
    dialog.resize(dialog.sizeHint().boundedTo(MyDevice::instance()->roomForWindows()));
    if (dialog.exec() != QDialog::Accepted) return false;

    archive_ = dialog.selectedFiles().first();
    saving_ = true;
    canceled = false;
    emit startArchiveCreation();
    const bool saved =
        awaitWork([&, path = archive_.toStdString()] { return createArchive(path, includeDumps); },
                  [] { canceled = true; });
    saving_ = false;
    emit createArchiveResult(saved);
    return true;
}

void DiagnosticModel::stopSavingAuditData() {
    canceled = true;
}
