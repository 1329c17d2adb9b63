// The module's entry, loaded by an engine when a screen imports it.
#include <QDirIterator>
#include <QQmlExtensionPlugin>
#include <QtQml>

#include "qmlkit/markup.h"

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
        for (int version : {1, 2})
            qmlRegisterSingletonType<Markup>(module, version, 0, "TWMarkup",
                                             [](QQmlEngine*, QJSEngine*) { return new Markup; });
    }
};

}  // namespace

#include "plugin.moc"
