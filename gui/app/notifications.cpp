#include "gui/app/notifications.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <functional>

#include "gui/app/popup.h"

namespace {

constexpr int displayTime = 30000;  // milliseconds

/// Calls the desktop's service. The reply may be an error.
void call(QObject* context, const QString& method, const QVariantList& arguments,
          const std::function<void(const QDBusMessage& reply)>& then) {
    const QDBusConnection bus = QDBusConnection::sessionBus();
    // Such a call would never end.
    if (!bus.isConnected()) return then(QDBusMessage::createError(QDBusError::Disconnected, {}));
    const QString service = "org.freedesktop.Notifications";
    QDBusMessage message =
        QDBusMessage::createMethodCall(service, "/org/freedesktop/Notifications", service, method);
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

Notifications::Notifications() = default;
Notifications::~Notifications() = default;

void Notifications::show(const QString& title, const QString& text, int type) {
    call(this, "GetCapabilities", {}, [=, this](const QDBusMessage& reply) {
        if (reply.type() == QDBusMessage::ErrorMessage) return showHere(title, text, type);
        // Texts may come from outside, such as the name in a certificate.
        const bool markup = reply.arguments().value(0).toStringList().contains("body-markup");
        const QString program = PopUp::tr("Kavrel Velt Client");
        const QVariantList notification = {program,
                                           0U,  // a new one
                                           iconName(type),
                                           title.isEmpty() ? program : title,
                                           markup ? text.toHtmlEscaped() : text,
                                           QStringList(),  // actions
                                           QVariantMap(),  // hints
                                           displayTime};
        call(this, "Notify", notification, [=, this](const QDBusMessage& shown) {
            if (shown.type() == QDBusMessage::ErrorMessage) showHere(title, text, type);
        });
    });
}

void Notifications::showHere(const QString& title, const QString& text, int type) {
    if (!popUp_) popUp_ = std::make_unique<PopUp>();
    popUp_->showMessage(title, text, type, true);
}
