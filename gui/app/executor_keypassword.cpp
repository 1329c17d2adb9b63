// Passwords of keys that have expired: the service asks for new ones, also in the middle of a
// connection.
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/app/executor.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

constexpr int information = 6;
constexpr int warning = 4;

void add(UserInterface::ParameterBag& bag, int id, const std::shared_ptr<KvrPasswd>& secret) {
    if (!secret) return;
    KvrSecContainer bytes;
    secret->getPasswdContainer(bytes);
    bag.setParam(id, plain(bytes));
}

}  // namespace

void Executor::offerNewKeyPassword(const std::string& profile) {
    if (confirm(qt(kvr::messages::update_key_password_now_question(profile)),
                MessageType::AskNewKeyPassword)) {
        updateKeyPasswdOnRequest(profile);
        return;
    }
    passwordAnswerState = KeyPasswordChangeDeclined;
    tell(kvr::messages::key_password_not_updated(), warning);
}

void Executor::updateKeyPasswdOnRequest(const std::string& profile) {
    const kvr::WipedText password = askNewKeyPassword(getKeyContNameForProfile(profile));
    int result = kvr::result::terminatedByUser;
    if (!password.empty()) {
        // The waiting connection holds the command lock. It lets this command pass while the slot
        // for its answer is full.
        const auto slot = std::make_shared<KvrPasswd>();
        slot->assign(KvrSecContainer(password));
        answerPassword = slot;

        ParameterBag bag;
        bag.setParam(Param::Name, profile);
        add(bag, Param::KeyPassword, connectPassword);
        add(bag, Param::Pin, connectPin);
        result = changeKeyPassword(bag, password);
        if (result) answerPassword.store({});
    }
    passwordAnswerState = result ? KeyPasswordChangeDeclined : KeyPasswordChanged;
    tellOfKeyPassword(result);
}

kvr::WipedText Executor::updateTlsKeyPasswdOnRequest(const KeyStorage::key_param& key,
                                                     StorageType type,
                                                     const std::string& currentPassword) {
    kvr::WipedText password = askNewKeyPassword(key.name);
    int result = kvr::result::terminatedByUser;
    if (!password.empty()) {
        ParameterBag bag;
        bag.setParam(Param::KeyStoragePath, key.path);
        bag.setParam(Param::KeyName, key.name);
        bag.setParam(Param::KeyIndex, key.index);
        bag.setParam(Param::KeyStorageType, type);
        bag.setParam(Param::KeyPassword, currentPassword);
        result = changeKeyPassword(bag, password);
    }
    tellOfKeyPassword(result);
    return result ? kvr::WipedText() : password;
}

/// Empty: refused.
kvr::WipedText Executor::askNewKeyPassword(const std::string& container) {
    kvr::WipedText password;
    bool store = false;
    askPassword(password, store, true, [=, this] {
        emit requireNewKeyPassword(qt(container), kvr::messages::key_password_needs_update());
    });
    storeAnswerPassword = store;
    return password;
}

int Executor::changeKeyPassword(ParameterBag& bag, const std::string& password) {
    bag.setParam(Param::NewKeyPassword, password);
    if (storeAnswerPassword) bag.setParam(Param::StorePassword, 1);
    return SendCommand(Command::ChangeKeyPassword, bag);
}

/// The user may take time to read. The service waits for the password and has more to say.
void Executor::tell(const std::string& text, int priority) {
    questions_.post<answer::Consent>([=, this] { emit showMessage(qt(text), priority); });
}

void Executor::tellOfKeyPassword(int result) {
    if (result == 0)
        tell(kvr::messages::key_password_updated(), information);
    else
        tell(std::string(kvr::messages::key_password_update_failed()) + ": " +
                 kvr::messages::titled_error_string(result),
             warning);
}
