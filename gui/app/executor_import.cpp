// Profiles from files: the import itself is the hub's, what a profile lacks is asked here.
#include <QFile>
#include <QFileInfo>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

constexpr UserInterface::ParameterType rootCertificate = 61;  // index in its store, in hexadecimal

}  // namespace

thread_local Executor::TestConnection* Executor::import_ = nullptr;

int Executor::importProfile(const std::string& path, unsigned int flags) {
    const QString file = localPath(qt(path));
    // Opening a pipe would wait for its other end.
    if (!QFileInfo(file).isFile() || !QFile(file).open(QIODevice::ReadOnly)) return -1;

    ParameterBag bag;
    bag.setParam(Param::ProfileFile, file.toStdString());
    if (flags) bag.setParam(Param::RasVersion, static_cast<int>(flags));
    TestConnection connection;
    const int result = run([&] {
        import_ = &connection;
        const int result = SendCommand(Command::ImportProfile, bag);
        import_ = nullptr;
        // The hub has told the user where they are now.
        return result == kvr::result::importedWithoutAuthorities ? 0 : result;
    });
    // Nobody tries a profile that hasn't come in: what was typed for it goes now.
    testConnection_ = result < 0 ? TestConnection() : std::move(connection);
    if (result == 0) emit updateProfilesList();
    return result;
}

void Executor::ExecuteTestConnect() {
    const TestConnection connection = std::exchange(testConnection_, {});
    ExecuteConnect(connection.profile, connection.password, connection.pin, false, false, -1);
}

void Executor::clearTestConnectionCredentials() {
    testConnection_ = {};
}

int Executor::fillImportedProfileParams(ParameterBag& bag, unsigned int wanted) {
    if (wanted & KeyStorageWanted) {
        const auto given = questions_.ask<answer::Storage>([this] { emit requireKeyStorage(); });
        if (!given) return kvr::result::terminatedByUser;
        if (import_) import_->pin = given->pin;
        bag.numbers.push_back({Param::KeyStorageType, given->type});
        bag.strings.push_back({Param::KeyStoragePath, given->path});
        bag.strings.push_back({Param::Pin, plain(given->pin)});
    }
    if (wanted & NameWanted) {
        std::string given, proposal = bag.getStrValue(Param::Name);
        // Whoever is asked again gave a name that is taken, and can change it.
        if (proposal.empty() && import_) proposal = import_->profile;
        while (given.empty()) {
            const int result = askStringValue(given, QmlExecutor::tr("Profile Name"),
                                              qt(kvr::messages::enter_profile_name("")), false,
                                              true, qt(proposal));
            if (result) return result;
            given = qt(given).trimmed().toStdString();  // or it could look like another one
        }
        if (import_) import_->profile = given;
        std::erase_if(bag.strings, [](const auto& entry) { return entry.id == Param::Name; });
        bag.strings.push_back({Param::Name, given});
    }
    return 0;
}

int Executor::getRootCertForLogin(ParameterBag& bag) {
    const auto given = questions_.ask<answer::RootCertificate>([this] { emit requireRootCert(); });
    if (given && given->index != -1)
        bag.strings.push_back({rootCertificate, indexToString(given->index)});
    return 0;
}
