// What the service tells and asks about connections. Runs on the hub's threads.
#include <exception>
#include <utility>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/app/executor.h"
#include "gui/app/failures.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/texts.h"

namespace {

constexpr int warning = 4;

}  // namespace

void Executor::CallbackNotify(Message& message) {
    const int type = message.type();
    if (type == MessageType::Finish || type == MessageType::Session) return remember(message);

    const kvr::WipedText text(message.text());
    // This one brings the current password.
    const bool secret = type == MessageType::AskNewTlsKeyPassword;
    kvr::log::debug("Executor::%s: messageType=%d payloadSize=%u payloadString=`%s`") %
        "CallbackNotify" % type % text.size() % (secret ? "..." : std::string(text));
    try {
        if (!notifyOfConnection(message, text)) notifyOfTls(message, text);
    } catch (const std::exception& error) {
        kvr::log::debug("Executor::%s: Exception: %s") % "CallbackNotify" % error.what();
    }
}

/// False: the message is about something else.
bool Executor::notifyOfConnection(const Message& message, const std::string& text) {
    const int type = message.type();
    const auto show = [&](const QString& shown) {
        announce(&Executor::changeConnectMessage, shown, type);
    };
    switch (type) {
        case MessageType::Error:
        case MessageType::Success:
        case MessageType::Warning:
        case MessageType::Progress:
            show(qt(text));
            return true;
        case MessageType::Info:
            if (!text.empty()) SystemTray::instance()->showMessage(qt(text));
            return true;
        case MessageType::Server:
            showAddress(QString::fromUtf8(text.c_str()));
            return true;
        case MessageType::WrongOneTimePassword:
            Cancel();
            announce(&Executor::changeConnectMessage,
                     failures::reason(kvr::result::wrongOneTimePassword),
                     int(MessageType::Warning));
            return true;

        case MessageType::CrlsLoaded:
            announce(&Executor::crlLoadingComplete);
            show(kvr::messages::crl_updated());
            return true;
        case MessageType::CrlsFailed:
            announce(&Executor::crlLoadingComplete);
            show(qt(text));
            return true;
        case MessageType::CrlAdded:
            show(QmlExecutor::tr("CRL successfully added"));
            return true;
        case MessageType::CrlAddFailed:
            show(QmlExecutor::tr("Failed to import CRL"));
            return true;
        case MessageType::CrlDeleted:
            show(QmlExecutor::tr("CRL successfully deleted"));
            return true;
        case MessageType::CrlDeleteFailed:
            show(QmlExecutor::tr("Failed to delete CRL"));
            return true;

        case MessageType::AskServerTrust:
        case MessageType::AskServerCert:
        case MessageType::AskNewKeyPassword:
        case MessageType::WrongKeyPassword:
        case MessageType::WrongUserPassword:
        case MessageType::AskOneTimePassword:
            // Other programs on this machine make connections, too; their users answer there.
            if (const auto errand = tunnels_.errand()) {
                if (type != MessageType::AskNewKeyPassword) tunnels_.noteQuestion();
                const Questions::For asking(errand);
                answerService(message, text);
            }
            return true;
        default:
            return false;
    }
}

void Executor::answerService(const Message& message, const std::string& text) {
    switch (message.type()) {
        case MessageType::AskServerTrust:
        case MessageType::AskServerCert:
            confirm(qt(text), message.type()) ? AllowSrv() : DenySrv();
            break;
        case MessageType::AskNewKeyPassword:
            if (!text.empty()) offerNewKeyPassword(text.substr(0, text.size() - 1));
            break;
        case MessageType::WrongKeyPassword:
            correctPasswdOnRequest(message, PasswordType::Key);
            break;
        case MessageType::WrongUserPassword:
            correctPasswdOnRequest(message, PasswordType::User);
            break;
        case MessageType::AskOneTimePassword:
            sendOneTimePassword(message);
            break;
    }
}

/// Asks for a yes or no with one of the service's questions about the connection.
bool Executor::confirm(const QString& question, int type) {
    const auto given = questions_.ask<answer::Consent>([=, this] {
        accepted_ = false;
        emit changeConnectMessage(question, type);
    });
    return given && given->given;
}

void Executor::sendOneTimePassword(const Message& request) {
    // A password that was left over would go to the gateway in its place.
    answerPassword.store({});
    correctPasswdOnRequest(request, PasswordType::OneTime);
    const std::shared_ptr<KvrPasswd> given = answerPassword.exchange({});

    KvrSecContainer password;
    if (given) given->getPasswdContainer(password);
    Message answer(MessageType::OneTimePassword);
    answer.append(std::span(std::as_const(password).data(), password.size()));
    answer.add(static_cast<std::uint8_t>(storeAnswerPassword));
    cmdmIssuer->Send(answer);
}

/// Each address is shown once, however often it is tried.
void Executor::showAddress(const QString& address) {
    const auto show = [=, this] {
        if (std::exchange(lastAddress_, address) != address) emit changeConnectingAddress(address);
    };
    QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
}
