// The module's entry, loaded by an engine when a screen imports it.
#include <QCoreApplication>
#include <QDirIterator>
#include <QFontDatabase>
#include <QQmlExtensionPlugin>
#include <QtQml>

#include "qmlkit/clipboard.h"
#include "qmlkit/icons.h"
#include "qmlkit/keyboard.h"
#include "qmlkit/markup.h"
#include "qmlkit/rows.h"
#include "qmlkit/speech.h"

namespace {

constexpr auto module = "twcomponents";

class Plugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char*) override {
        QDirIterator files(":/twcomponents", {"*.qml"}, QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QUrl url("qrc" + files.next());
            const QString folder = files.fileInfo().dir().dirName();
            if (folder == "parts" || folder == "singletons") continue;
            const QByteArray name = files.fileInfo().baseName().toLatin1();
            for (int version : {1, 2}) qmlRegisterType(url, module, version, 0, name);
        }
        for (int version : {1, 2}) {
            qmlRegisterType<Rows>(module, version, 0, "Rows");
            qmlRegisterSingletonType<Clipboard>(
                module, version, 0, "TWClipboard",
                [](QQmlEngine*, QJSEngine*) { return new Clipboard; });
            qmlRegisterSingletonType<Markup>(module, version, 0, "TWMarkup",
                                             [](QQmlEngine*, QJSEngine*) { return new Markup; });
            qmlRegisterSingletonType<Speech>(module, version, 0, "TWSpeech",
                                             [](QQmlEngine*, QJSEngine*) { return new Speech; });
        }
        for (const char* font : {"Regular", "Semibold", "Bold"})
            QFontDatabase::addApplicationFont(QString(":/fonts/OpenSans-%1.ttf").arg(font));
    }

    void initializeEngine(QQmlEngine* engine, const char*) override {
        engine->addImageProvider(Icons::name, new Icons);
        qApp->installEventFilter(new Keyboard(engine));
    }
};

}  // namespace

#include "plugin.moc"
