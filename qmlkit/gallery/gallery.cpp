#include "qmlkit/gallery/gallery.h"

#include <QQmlContext>
#include <QQuickWindow>

#include "qmlkit/kit.h"
#include "qmlkit/languagechooser.h"

Gallery::Gallery() {
    const auto item = [](const QString& name, const QString& address) {
        auto* item = new QStandardItem(name);
        item->setToolTip(address);
        return item;
    };
    for (int server = 1; server <= 4; ++server) {
        resources_.appendRow(
            item(QString("Сервер %1").arg(server), QString("tls%1.example.ru").arg(server)));
        for (int portal = 1; portal <= 4; ++portal)
            resources_.item(server - 1)
                ->appendRow(item(QString("Портал %1").arg(portal),
                                 QString("portal%1.example.ru").arg(portal)));
    }
    twcomponents::addTo(engine_);
    engine_.rootContext()->setContextProperty("exampleResources", &resources_);
    engine_.rootContext()->setContextProperty("program", this);
    engine_.load(QUrl("qrc:/gallery/Gallery.qml"));
}

QQuickWindow* Gallery::window() const {
    const auto objects = engine_.rootObjects();
    return objects.isEmpty() ? nullptr : qobject_cast<QQuickWindow*>(objects.constFirst());
}

void Gallery::speak(const QString& language) {
    TWLanguageChooser::getInstance().updateTranslation(QLocale(language));
    engine_.retranslate();
}
