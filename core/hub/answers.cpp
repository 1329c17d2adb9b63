// What the service says while a command waits, and the passwords that it asks for.
#include <algorithm>

#include "common/wipe.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

namespace UserInterface {

namespace {

/// The service asks for another password.
struct PasswordRequest {
    std::uint32_t attempts = 0;  // left
    std::string profile;

    /// False when the payload is not what it says.
    bool read(const Message& message) {
        std::uint32_t length;
        if (!message.read(attempts) || !message.read(length, sizeof attempts)) return false;
        const std::string_view rest = message.text().substr(sizeof attempts + sizeof length);
        profile = rest.substr(0, length);
        return profile.size() == length;
    }
};

}  // namespace

void HUI::printMessage(unsigned int parts, const Message& message) {
    const auto texts = splitStr(std::string(message.text()), "|||");
    for (std::size_t i = 0; i < std::min<std::size_t>(parts, texts.size()); ++i)
        displayMessage(texts[i], 6);
}

void HUI::correctPasswdOnRequest(const Message& message, PasswordType type) {
    std::string password;
    bool store = false;
    int result = -1;
    PasswordRequest request;
    if (request.read(message)) switch (type) {
            case PasswordType::Key:
                displayMessage(kvr::messages::error_string(kvr::result::wrongPassword), 4);
                result = askKeyPassword(password, store, getKeyContNameForProfile(request.profile),
                                        false, false, request.attempts, true);
                break;
            case PasswordType::User:
                displayMessage(kvr::messages::error_string(kvr::result::authenticationFailed), 4);
                if (request.attempts == 0)
                    blockingConnect();
                else
                    result = askUserPassword(password, store, getProfileLogin(request.profile),
                                             false, false, request.attempts);
                break;
            case PasswordType::OneTime:
                result = askOneTimePassword(password);
                break;
        }

    const auto answer = result == 0 ? secret(password) : nullptr;
    kvr::wipe(password);
    answerPassword = answer;
    storeAnswerPassword = answer && store;
    passwordAnswerState = type == PasswordType::OneTime ? OneTimePasswordHandled
                          : !answer                     ? CorrectionDeclined
                          : type == PasswordType::Key   ? KeyPasswordCorrected
                                                        : UserPasswordCorrected;
}

std::shared_ptr<KvrPasswd> HUI::secret(const std::string& text) {
    auto password = std::make_shared<KvrPasswd>();
    return password->assign(KvrSecContainer(text)) ? password : nullptr;
}

int HUI::AppendLog(std::int32_t level, const std::string& text) {
    std::array<char, 65> user{};  // always with a zero at its end
    username.copy(user.data(), user.size() - 1);
    return ask(cmdmIssuer,
               Message(MessageType::AppendLog).add(level).add(user).append(text).add('\0'));
}

}  // namespace UserInterface
