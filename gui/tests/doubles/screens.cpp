#include "gui/tests/doubles/screens.h"

#include <libintl.h>
#include <QDir>
#include <QQmlContext>
#include <QQmlExpression>
#include <QQuickWindow>
#include <QtQml>

#include "core/messages/codes.h"
#include "core/messages/result.h"
#include "gui/app/enums.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/texts.h"
#include "gui/tests/doubles/resources.h"
#include "qmlkit/kit.h"

namespace {

Double* theExecutor = nullptr;

/// Modules of one type each, under the names that the program gives them.
void registerModules() {
    static const bool once = [] {
        for (const QFileInfo& file : QDir(":/doubles").entryInfoList({"*.qml"})) {
            const QByteArray name = file.baseName().toLatin1();
            const QUrl url("qrc" + file.filePath());
            if (name == "MyDevice")
                qmlRegisterSingletonType(url, name, 1, 0, name);
            else
                qmlRegisterType(url, name, 1, 0, name);
        }
        qmlRegisterSingletonType<QmlExecutor>(
            "QmlExecutor", 1, 0, "Executor", [](QQmlEngine*, QJSEngine*) -> QObject* {
                QQmlEngine::setObjectOwnership(theExecutor, QQmlEngine::CppOwnership);
                return theExecutor;
            });
        qmlRegisterUncreatableType<Enums>("Enums", 1, 0, "Enums", "");
        qmlRegisterType<ResourcesDouble>("TlsResourcesModel", 1, 0, "TlsResourcesModel");
        return true;
    }();
    (void)once;
}

/// What the core says of a profile, by Enums::ProfileState.
QVariantMap profileStates() {
    using namespace kvr;
    bindtextdomain("kvr", LOCALES);
    const auto text = [](int result) { return qt(messages::profile_status(result)); };
    return {{QString::number(Enums::STATE_NOERROR), text(0)},
            {QString::number(Enums::STATE_ADDRESS_ERROR), text(result::noAddress)},
            {QString::number(Enums::STATE_CERT_NOT_BOUND), text(result::certificateNotBound)}};
}

}  // namespace

ExecutorDouble::ExecutorDouble() : Double(QmlExecutor::staticMetaObject) {
    results["applicationTitle"] = "Kavrel Velt Client";
    results["getShowSaveLabel"] = true;
    results["isEntropyEnabled"] = true;
    results["errorString"] = "Something went wrong";
    results["validateProfilePassword"] = QmlExecutor::Acceptable;
    set("appVersion", "1.0");
    set("website", "https://example.ru");
    set("supportEmail", "support@example.ru");
    set("username", "ivanov");
    set("checkCrl", true);
    set("modifyEnableMode", true);
    set("confirmConnectionReset", true);
    set("userActTimeout", 40);
    set("ProfilePasswordMinLength", 6);
}

void ExecutorDouble::ask(const QByteArray& signal, const QVariantList& arguments) {
    set("question", ++questions_);
    raise(signal, arguments);
}

void ExecutorDouble::called(const QByteArray& name) {
    static const QSet<QByteArray> answers = {"dismissQuestion",
                                             "setImportConfigPassword",
                                             "setOneTimePassword",
                                             "rejectPasswordDialog",
                                             "reject2Fa",
                                             "setAdminCreds",
                                             "rejectAdminCreds",
                                             "setKeyStorageInfo",
                                             "entropyReady",
                                             "entropyCanceled",
                                             "entropyFailed",
                                             "userAction",
                                             "tlsUserCertInfoReady",
                                             "setProxyCredentialsData",
                                             "acceptTLSServerConfigUpdate",
                                             "rejectTLSServerConfigUpdate",
                                             "onKeyBindingAnswerGiven",
                                             "onStopSettingsImport",
                                             "yesNoDlgResult"};
    // As in the original, what closes the dialog comes after the call.
    if (answers.contains(name))
        QMetaObject::invokeMethod(
            this,
            [this, answered = questions_] {
                if (property("question") == answered) set("question", 0);
            },
            Qt::QueuedConnection);
}

Screens::Screens() : tray(SystemTray::staticMetaObject) {
    theExecutor = &executor;
    registerModules();
    twcomponents::addTo(engine_);
    engine_.rootContext()->setContextProperty("systemTray", &tray);
    engine_.rootContext()->setContextProperty("profileStates", profileStates());
    QQmlComponent component(&engine_, QUrl("qrc:/main.qml"));
    window_.reset(qobject_cast<QQuickWindow*>(component.create()));
    if (!window_) throw std::runtime_error(component.errorString().toStdString());
}

Screens::~Screens() = default;

QObject& Screens::operator[](const char* id) const {
    auto* const object =
        QQmlEngine::contextForObject(window_.get())->contextProperty(id).value<QObject*>();
    if (!object) throw std::invalid_argument(id);
    if (object->metaObject()->indexOfMethod("load()") < 0) return *object;
    QVariant made;  // on demand
    QMetaObject::invokeMethod(object, "load", Q_RETURN_ARG(QVariant, made));
    return *made.value<QObject*>();
}

QVariant Screens::run(const QString& script) const {
    QQmlExpression expression(QQmlEngine::contextForObject(window_.get()), window_.get(), script);
    const QVariant result = expression.evaluate();
    if (expression.hasError())
        throw std::runtime_error(expression.error().toString().toStdString());
    return result;
}
