// The questions that commands and the service ask the user.
#include <utility>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/secrets/kvr_passwd.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/shared/texts.h"

namespace {

constexpr int warning = 4;
constexpr int debug = 7;

}  // namespace

/// Asks for a text; `show` emits the signal. An answer that nothing could hold is asked for again.
std::optional<answer::Text> Executor::askText(bool offerToStore,
                                              const std::function<void()>& show) {
    while (true) {
        auto given = questions_.ask<answer::Text>([=, this] {
            showSaveLabel_ = offerToStore;
            show();
        });
        if (!given || given->value.size() <= KvrPasswd::capacity) return given;
        displayMessage(kvr::messages::error_password_too_long(KvrPasswd::capacity), warning);
    }
}

int Executor::askPassword(std::string& password, bool& store, bool offerToStore,
                          const std::function<void()>& show) {
    const auto given = askText(offerToStore, show);
    if (!given) return kvr::result::terminatedByUser;
    password = plain(given->value);
    store = given->storePassword;
    return 0;
}

int Executor::askKeyPasswordQml(std::string& password, bool& store, const QString& title,
                                const QString& prompt, bool emptyForbidden,
                                const QString& container, int attempts) {
    return askPassword(password, store, true, [=, this] {
        emit requireKeyPassword(title, prompt, emptyForbidden, container, attempts);
    });
}

int Executor::askPasswordToTry(std::string& password, const QString& container, int attempts) {
    bool store = false;
    return askPassword(password, store, false, [=, this] {
        emit requireKeyPassword(QmlExecutor::tr("Enter key password"), {}, true, container,
                                attempts);
    });
}

int Executor::askUserPasswordQml(std::string& password, bool& store, const QString& title,
                                 const QString& prompt, bool emptyForbidden, const QString& login,
                                 int attempts) {
    return askPassword(password, store, true, [=, this] {
        emit requireUserPassword(title, prompt, emptyForbidden, login, attempts);
    });
}

int Executor::askPinQml(std::string& pin, bool& store, const QString& storage) {
    const bool wasWrong = !pin.empty();
    const auto given = askText(true, [=, this] { emit requirePin(storage, wasWrong); });
    kvr::wipe(pin);
    if (!given) return kvr::result::terminatedByUser;
    pin = plain(given->value);
    store = given->storePin;
    return 0;
}

int Executor::askStringValue(std::string& value, const QString& title, const QString& prompt,
                             bool hidden, bool emptyForbidden, const QString& proposal) {
    const auto given = questions_.ask<answer::Text>(
        [=, this] { emit requireStringValue(title, prompt, hidden, emptyForbidden, proposal); });
    if (!given) return kvr::result::terminatedByUser;
    value = plain(given->value);
    return 0;
}

kvr::WipedText Executor::askNewPassword() {
    kvr::WipedText password;
    bool store = false;
    askPassword(password, store, true, [this] { emit requireNewPassword(); });
    storeAnswerPassword = store;
    return password;
}

int Executor::askPin(std::string& pin, bool& store, const std::string& storage) {
    const int result = askPinQml(pin, store, qt(storage));
    if (import_) import_->pin = KvrSecContainer(pin);
    return result;
}

int Executor::askPassword(std::string& password, const std::string& prompt, bool isNew,
                          bool mayBeEmpty, unsigned int attempts) {
    const std::string text = !prompt.empty() ? prompt
                             : isNew         ? kvr::messages::set_password()
                                             : kvr::messages::enter_password(attempts);
    // An import asks this for the file's password, which is not what its profile connects with.
    return askStringValue(password, QmlExecutor::tr("Password"), qt(text), true, !mayBeEmpty, {});
}

int Executor::askKeyPassword(std::string& password, bool& store, const std::string& container,
                             bool isNew, bool mayBeEmpty, unsigned int attempts,
                             bool offerToStore) {
    int result = askPassword(password, store, offerToStore, [=, this] {
        if (isNew)
            emit requireNewKeyPassword(qt(container), qt(kvr::messages::set_password()));
        else
            emit requireKeyPassword(QmlExecutor::tr("Input password"),
                                    qt(kvr::messages::enter_password(0)), !mayBeEmpty,
                                    qt(container), attempts);
    });
    if (result == 0 && isNew && password.empty()) result = kvr::result::terminatedByUser;
    if (import_) import_->password = KvrSecContainer(password);
    return result;
}

int Executor::askUserPassword(std::string& password, bool& store, const std::string& login,
                              bool isNew, bool mayBeEmpty, unsigned int attempts) {
    const std::string prompt =
        isNew ? kvr::messages::set_password() : kvr::messages::enter_password(0);
    const int result = askUserPasswordQml(password, store, QmlExecutor::tr("Input password"),
                                          qt(prompt), !mayBeEmpty, qt(login), attempts);
    if (import_) import_->password = KvrSecContainer(password);
    return result;
}

int Executor::askOneTimePassword(std::string& password) {
    bool store = false;
    return askPassword(password, store, false, [this] { emit requestOneTimePassword(); });
}

int Executor::askAdministratorPassword(std::string& user, std::string& password, int status) {
    const auto given =
        questions_.ask<answer::Administrator>([=, this] { emit requireAdminCreds(status); });
    if (!given) return kvr::result::terminatedByUser;
    user = given->user;
    password = plain(given->password);
    return 0;
}

int Executor::askYesNo(const std::string& question, bool inOwnWindow) {
    // Whoever asks expects the user to be free for it.
    if (questions_.pending<answer::Consent, answer::YesNo, answer::Touch>()) return 0;
    const auto given =
        questions_.ask<answer::YesNo>([=, this] { emit askYesNoShow(qt(question), inOwnWindow); });
    return given ? given->yes : kvr::result::terminatedByUser;
}

void Executor::displayMessage(const std::string& text, int priority) {
    if (priority == debug) {
        kvr::log::debug("%s") % text;
        return;
    }
    // The question for another password, or the end of the attempt, follows at once and says so
    // itself.
    const bool isWrongPassword =
        text == kvr::messages::error_string(kvr::result::wrongPassword) ||
        text == kvr::messages::error_string(kvr::result::authenticationFailed);
    if (connectionState() == Enums::STATE_CONNECTING && isWrongPassword) return;
    questions_.ask<answer::Consent>([=, this] { emit showMessage(qt(text), priority); });
}

int Executor::generateEntropy(std::string& seed, int rasVersion) {
    const auto given = questions_.ask<answer::Entropy>([=, this] { emit getEntropy(rasVersion); });
    if (!given) return kvr::result::terminatedByUser;
    if (!given->seed) return kvr::result::poorEntropy;
    seed = plain(*given->seed);
    return 0;
}

bool Executor::isIButtonReady() {
    const auto given = questions_.ask<answer::Touch>([this] { emit getiButton(); });
    return given && given->ready;
}

void Executor::blockingConnect() {
    announce(&Executor::blockConnect);
}

void Executor::setProfilePassword(const std::string& text) {
    questions_.answer(answer::Text{KvrSecContainer(text), std::exchange(storePassword_, false),
                                   std::exchange(storePin_, false)});
}

void Executor::setAdminCredentials(const std::string& user, const std::string& password) {
    questions_.answer(answer::Administrator{user, KvrSecContainer(password)});
}

void Executor::setKeyStorageInfo(const std::string& path, const std::string& pin, int type) {
    if (type < 0)
        questions_.refuse<answer::Storage>();
    else
        questions_.answer(answer::Storage{path, KvrSecContainer(pin), type});
}

void Executor::setRootCert(int index) {
    questions_.answer(answer::RootCertificate{index});
}

void Executor::setYesNoDlgResult(const QString& answer) {
    questions_.answer(answer::YesNo{answer == "yes"});
}

void Executor::resetWaitUserAction() {
    // The screens answer both kinds alike.
    if (!questions_.answer(answer::Consent{std::exchange(accepted_, false)})) setRootCert(-1);
}

void Executor::setEntropyReady(const QByteArray& seed) {
    questions_.answer(answer::Entropy{KvrSecContainer(plain(seed))});
}
