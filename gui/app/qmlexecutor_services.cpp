// Small things that the screens ask for.
#include <QRegularExpressionValidator>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/links.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;

namespace {

/// Passwords that stay would look deleted.
void deletePasswords(int command, UserInterface::ParameterBag bag = {}) {
    Executor* const hub = Executor::instance();
    const int result = hub->run(command, bag);
    if (result != 0 && result != kvr::result::noStoredPasswords)
        SystemTray::instance()->showMessage(QmlExecutor::tr("Failed to delete passwords"),
                                            qt(kvr::messages::error_string(result)),
                                            SystemTray::Warning);
    emit hub->updateProfilesList();  // the rows still hold them
}

}  // namespace

bool QmlExecutor::isEntropyEnabled() {
    return executor_->isEntropyEnabledVerbosely();
}

int QmlExecutor::checkEntropySeedValidity() {
    return executor_->checkEntropySeedValidity();
}

int QmlExecutor::updateEntropySeed() {
    const int result = executor_->run([this] { return executor_->updateEntropySeed(); });
    if (result == 0) return EntropySeedUpdated;
    return result == kvr::result::terminatedByUser ? EntropySeedUpdateInterrupted
                                                   : EntropySeedUpdateFailed;
}

int QmlExecutor::validateProfilePassword(const QString& text) {
    static const QRegularExpressionValidator allowed(
        QRegularExpression(R"([A-Za-z0-9:;"',.<>?/{}\[\]~!@#$%^&*+=`|№()_-]+)"));
    QString checked = text;
    int position = 0;
    const QValidator::State state = allowed.validate(checked, position);
    return state == QValidator::Acceptable && text.size() < profilePasswordMinLength()
               ? QValidator::Intermediate
               : state;
}

bool QmlExecutor::userIsAdmin(const QString& user) {
    return Personals::userIsAdmin(user.toStdString());
}

void QmlExecutor::openMailClient(const QString& recipient, const QString& subject,
                                 const QString& body) {
    links::writeMail(recipient, subject, body);
}

void QmlExecutor::openLink(const QString& link) {
    links::openPage(link);
}

void QmlExecutor::deleteSavedPassword(const QString& profile) {
    UserInterface::ParameterBag bag;
    bag.setParam(UserInterface::Param::Profile, profile.toStdString());
    deletePasswords(Command::DeletePasswords, bag);
}

void QmlExecutor::deleteAllSavedPassword() {
    deletePasswords(Command::DeleteAllPasswords);
}
