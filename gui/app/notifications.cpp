#include "gui/app/notifications.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <functional>
#include <utility>

#include "gui/app/popup.h"

namespace {

constexpr int displayTime = 30000;                       // milliseconds
constexpr auto desktopEntry = "ru.trelwick.kavrelvelt";  // by which desktops know the program
constexpr auto service = "org.freedesktop.Notifications";
constexpr auto path = "/org/freedesktop/Notifications";

/// Calls the desktop's service. The reply may be an error.
void call(QObject* context, const QString& method, const QVariantList& arguments,
          const std::function<void(const QDBusMessage& reply)>& then) {
    const QDBusConnection bus = QDBusConnection::sessionBus();
    // Such a call would never end.
    if (!bus.isConnected()) return then(QDBusMessage::createError(QDBusError::Disconnected, {}));
    QDBusMessage message = QDBusMessage::createMethodCall(service, path, service, method);
    message.setArguments(arguments);
    constexpr int patience = 5000;  // the call may have to start the service
    auto* const pending = new QDBusPendingCallWatcher(bus.asyncCall(message, patience), context);
    QObject::connect(pending, &QDBusPendingCallWatcher::finished, context, [pending, then] {
        pending->deleteLater();
        then(pending->reply());
    });
}

QString iconName(int type) {
    switch (type) {
        case 0:
            return {};
        case 2:
            return "dialog-warning";
        case 3:
            return "dialog-error";
        default:
            return "dialog-information";
    }
}

}  // namespace

Notifications::Notifications() {
    QDBusConnection::sessionBus().connect(service, path, service, "NotificationClosed", this,
                                          SLOT(onClosed(uint)));
}
Notifications::~Notifications() = default;

void Notifications::show(const Message& message) {
    send(message, nullptr);
}

void Notifications::replace(const Message& message) {
    next_ = message;
    if (!isReplacing_) replaceByNext();
}

void Notifications::replaceByNext() {
    isReplacing_ = next_ && !next_->text.isEmpty();
    const auto message = std::exchange(next_, {});
    if (isReplacing_) return send(*message, &replaceable_);
    if (!message) return;
    if (popUp_) popUp_->replaceMessage({}, {}, 0);
    if (const unsigned int last = std::exchange(replaceable_, 0))
        call(this, "CloseNotification", {last}, [](const QDBusMessage&) {});
}

void Notifications::onClosed(unsigned int number) {
    if (number == replaceable_) replaceable_ = 0;
}

void Notifications::send(const Message& message, unsigned int* number) {
    const auto showHere = [=, this] {
        if (!popUp_) popUp_ = std::make_unique<PopUp>();
        if (!number) return popUp_->showMessage(message.title, message.text, message.type, true);
        popUp_->replaceMessage(message.title, message.text, message.type);
        replaceByNext();
    };
    call(this, "GetCapabilities", {}, [=, this](const QDBusMessage& reply) {
        if (reply.type() == QDBusMessage::ErrorMessage) return showHere();
        // Texts may come from outside, such as the name in a certificate.
        const bool markup = reply.arguments().value(0).toStringList().contains("body-markup");
        const QString program = PopUp::tr("Kavrel Velt Client");
        const QVariantList notification = {program,
                                           number ? *number : 0,
                                           iconName(message.type),
                                           message.title.isEmpty() ? program : message.title,
                                           markup ? message.text.toHtmlEscaped() : message.text,
                                           QStringList(),  // actions
                                           QVariantMap{{"desktop-entry", desktopEntry}},
                                           displayTime};
        call(this, "Notify", notification, [=, this](const QDBusMessage& reply) {
            if (reply.type() == QDBusMessage::ErrorMessage) return showHere();
            if (!number) return;
            *number = reply.arguments().value(0).toUInt();
            replaceByNext();
        });
    });
}
